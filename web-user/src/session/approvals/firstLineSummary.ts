/** The first line that says something, with a mark when more follow. */
export function firstLineSummary(text: string): string {
  const [first = '', ...more] = text.split('\n').filter((line) => line.trim() !== '');
  return more.length > 0 ? `${first.trim()} …` : first.trim();
}
