/** The run of backticks or tildes that opened a fenced code block. */
export interface Fence {
  char: string;
  length: number;
}

/** The fence that a line of Markdown opens, if it opens one. */
export function fenceOpener(line: string): Fence | undefined {
  const run = fenceRun(line);
  if (run === undefined) return undefined;
  // A backtick after the run makes the line inline code, such as ```code``` in a paragraph.
  if (run.fence.char === '`' && run.info.includes('`')) return undefined;
  return run.fence;
}

export function closesFence(line: string, fence: Fence): boolean {
  const run = fenceRun(line);
  return (
    run !== undefined &&
    run.fence.char === fence.char &&
    run.fence.length >= fence.length &&
    run.info.trim() === ''
  );
}

function fenceRun(line: string): { fence: Fence; info: string } | undefined {
  const match = /^ {0,3}(`{3,}|~{3,})/.exec(line);
  if (match === null) return undefined;
  const [lead, run = ''] = match;
  return { fence: { char: run.charAt(0), length: run.length }, info: line.slice(lead.length) };
}
