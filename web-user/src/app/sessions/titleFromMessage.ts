const TITLE_MAX_CHARS = 24;

/** A short title from the text of a chat's first message. Empty when the text says nothing. */
export function titleFromMessage(text: string | undefined): string {
  const words = (text ?? '')
    .replace(/```.*\n?/g, ' ')
    .replaceAll('`', '')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^ {0,3}(?:#{1,6}|>|[-*+]|\d+[.)])\s+/gm, '')
    .replace(/\*\*|__|~~|\*/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^["'“”‘’「」『』]+|["'“”‘’「」『』]+$/g, '')
    .trim();
  // By code points, so that no emoji is cut in two.
  const chars = Array.from(words);
  return chars.length > TITLE_MAX_CHARS ? `${chars.slice(0, TITLE_MAX_CHARS).join('')}…` : words;
}
