import { truncateEnd } from '#kit/text/width.ts';

/** In columns: two lines of a chat. */
const MAX_WIDTH = 160;

/** The first line that says something, as far as it fits, with a mark when more follow. */
export function firstLineSummary(text: string): string {
  const [first = '', ...more] = text.split('\n').filter((line) => line.trim() !== '');
  const line = truncateEnd(first.trim(), MAX_WIDTH);
  return more.length > 0 && !line.endsWith('…') ? `${line} …` : line;
}
