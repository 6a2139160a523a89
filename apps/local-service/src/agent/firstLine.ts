const segmenter = new Intl.Segmenter();

/** The text's first line, cut between characters when it is longer than that many. */
export function firstLine(text: string, maxLength: number): string {
  const line = text.trim().split('\n', 1)[0]?.trim() ?? '';
  const letters = Array.from(segmenter.segment(line), ({ segment }) => segment);
  return letters.length > maxLength ? `${letters.slice(0, maxLength - 1).join('')}…` : line;
}
