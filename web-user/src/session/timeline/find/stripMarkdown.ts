/**
 * The text in Markdown that is still being written, quickly and roughly. No pattern looks far ahead,
 * since an agent may write a line of a megabyte.
 */
export function stripMarkdown(text: string): string {
  return text
    .replace(/^ {0,3}(?:```|~~~).*$/gm, '')
    .replace(/!?\[([^[\]\n]*)\]\([^()\n]*\)/g, '$1')
    .replace(/\[([^[\]\n]+)\]\[[^[\]\n]*\]/g, '$1')
    .replace(/^ {0,3}\[[^[\]\n]+\]:.*$/gm, '')
    .replace(/^ {0,3}#{1,6}[ \t]+/gm, '')
    .replace(/^ {0,3}> ?/gm, '')
    .replace(/^[ \t|:-]+$/gm, (line) => (/\|.*-|-.*\|/.test(line) ? '' : line))
    .replace(/(\*\*|__|~~)(?=\S)([^\n]{0,300}?\S)\1/g, '$2')
    .replace(/`([^`\n]+)`/g, '$1')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
