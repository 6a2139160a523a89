/** How a line of output is marked: added, removed or failed. */
export type OutputMark = 'add' | 'del' | 'bad';

interface OutputPart {
  mark: OutputMark | undefined;
  text: string;
}

/** Lines in a box of their own, which the page lays out only when it comes into view. */
export interface OutputGroup {
  lineCount: number;
  /** Lines with the same mark that follow each other are one text. */
  parts: OutputPart[];
}

const GROUP_LINES = 100;
/** A longer line is broken: nobody reads that far to the right, and a line is laid out at once. */
const LINE_PIECE = /.{1,2000}/gsu;
const FAILED_LINE = /^\s*(?:[✕✗×]|FAIL|Error|error:)/;

/** The lines of an output as the page shows them: few elements, however many lines there are. */
export function outputGroups(output: string): OutputGroup[] {
  if (output === '') return [];

  const lines = output.split('\n').flatMap((line) => {
    const mark = markOf(line);
    return (line.match(LINE_PIECE) ?? ['']).map((text): OutputPart => ({ mark, text }));
  });
  const groups: OutputGroup[] = [];
  for (let start = 0; start < lines.length; start += GROUP_LINES) {
    const own = lines.slice(start, start + GROUP_LINES);
    groups.push({ lineCount: own.length, parts: joinSameMarks(own) });
  }
  return groups;
}

function markOf(line: string): OutputMark | undefined {
  if (line.startsWith('+')) return 'add';
  if (line.startsWith('-')) return 'del';
  return FAILED_LINE.test(line) ? 'bad' : undefined;
}

function joinSameMarks(lines: readonly OutputPart[]): OutputPart[] {
  const parts: OutputPart[] = [];
  for (const { mark, text } of lines) {
    const last = parts.at(-1);
    if (last && last.mark === mark) last.text += `\n${text}`;
    else parts.push({ mark, text });
  }
  return parts;
}
