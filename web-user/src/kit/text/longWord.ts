/** Not counting Chinese, which needs no blanks. */
const LONG_WORD = /(?<![^\s\u2E80-\uFFFF])[^\s\u2E80-\uFFFF]{300}/;

/**
 * Whether there is data in a text, such as a key or an encoded file. With kerning, the browser measures
 * such a word anew for each of its lines, and a long one holds up the page for seconds. So what shows it
 * needs the class `long-word`; `AnyText` does that by itself.
 */
export function hasLongWord(text: string): boolean {
  return LONG_WORD.test(text);
}
