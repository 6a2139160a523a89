/** How many lines a text has. The last line break ends the last line, it begins none. */
export function countLines(text: string): number {
  if (text === '') return 0;
  let count = 1;
  for (
    let at = text.indexOf('\n');
    at !== -1 && at < text.length - 1;
    at = text.indexOf('\n', at + 1)
  ) {
    count += 1;
  }
  return count;
}
