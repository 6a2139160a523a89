const BOLD_LINE = /^(?:\*\*|__)(.+?)(?:\*\*|__)\s*[:：]?$/;

/** What a line says that is bold as a whole: a title that the agent gave to its thoughts. */
export function boldTitleOf(line: string): string | undefined {
  const title = BOLD_LINE.exec(line.trim())?.[1]?.trim() ?? '';
  return title === '' || title.includes('**') ? undefined : title;
}

/** The lines of a text that hold something, without the blanks around them. */
export function thinkingLines(text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '');
}

/** Takes the titles out of a text. The last one counts. */
export function splitThinkingTitle(text: string): { title?: string; lines: string[] } {
  const lines: string[] = [];
  let title: string | undefined;
  for (const line of thinkingLines(text)) {
    const lineTitle = boldTitleOf(line);
    if (lineTitle === undefined) lines.push(line);
    else title = lineTitle;
  }
  return { title, lines };
}
