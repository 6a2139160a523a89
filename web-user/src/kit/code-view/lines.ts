import { displayWidth } from '../text/width.ts';

/** A line of a megabyte keeps the page busy for a tenth of a second, each time it is laid out. */
const MAX_LENGTH = 10_000;

/** The last line break ends the last line, it begins none. */
export function splitLines(text: string): string[] {
  const lines = text.split(/\r\n?|\n/);
  if (lines.at(-1) === '') lines.pop();
  return lines;
}

/** Cuts lines that nobody reads to their end. */
export function withoutLongLines(lines: readonly string[]): readonly string[] {
  if (!lines.some(isLong)) return lines;
  return lines.map((line) => {
    // Half a character may stand at the end.
    return isLong(line) ? `${line.slice(0, MAX_LENGTH).replace(/[\uD800-\uDBFF]$/, '')}…` : line;
  });
}

export function widestLine(lines: readonly string[]): string {
  let widest = '';
  let maxWidth = 0;
  for (const line of lines) {
    // No character takes more than two columns.
    if (line.length * 2 <= maxWidth) continue;
    const width = displayWidth(line.replaceAll('\t', '  '));
    if (width <= maxWidth) continue;
    widest = line;
    maxWidth = width;
  }
  return widest;
}

function isLong(line: string): boolean {
  return line.length > MAX_LENGTH;
}
