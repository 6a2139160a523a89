/** How a line of output is marked: added, removed or failed. */
export type OutputMark = 'add' | 'del' | 'bad';

export interface OutputPart {
  mark: OutputMark | undefined;
  text: string;
}

const FAILED_LINE = /^\s*(?:[✕✗×]|FAIL|Error|error:)/;

/**
 * The lines of an output, those that follow each other with the same mark as one part: an output of
 * thousands of lines is one text in the page.
 */
export function outputParts(output: string): OutputPart[] {
  if (output === '') return [];

  const groups: { mark: OutputPart['mark']; lines: string[] }[] = [];
  for (const line of output.split('\n')) {
    const mark = markOf(line);
    const last = groups.at(-1);
    if (last && last.mark === mark) last.lines.push(line);
    else groups.push({ mark, lines: [line] });
  }
  return groups.map(({ mark, lines }) => ({ mark, text: lines.join('\n') }));
}

function markOf(line: string): OutputMark | undefined {
  if (line.startsWith('+')) return 'add';
  if (line.startsWith('-')) return 'del';
  return FAILED_LINE.test(line) ? 'bad' : undefined;
}
