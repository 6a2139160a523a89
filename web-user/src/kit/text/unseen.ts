/** Emoji keep the signs that they are made of, and lines their ends. */
const WHOLE =
  /\r\n|[\p{Extended_Pictographic}\p{Emoji_Modifier}][\uFE0E\uFE0F]?(?:\u200D(?=\p{Extended_Pictographic}))?|[#*\d]\uFE0F\u20E3/v;
/** What shows as nothing, or turns the direction of what follows. */
const UNSEEN = /[[\p{Cc}\p{Default_Ignorable_Code_Point}\u2028\u2029\uFFF9-\uFFFB]--[\t\n]]/v;
const EITHER = new RegExp(`${WHOLE.source}|(${UNSEEN.source})`, 'gv');

/**
 * Puts a mark in the place of every sign that isn't seen. Else a command could read in another order
 * than it runs, and one name look like another.
 */
export function markUnseen(text: string): string {
  return text.replace(EITHER, (signs, unseen?: string) => {
    const code = unseen?.codePointAt(0);
    return code === undefined ? signs : `‹U+${code.toString(16).toUpperCase().padStart(4, '0')}›`;
  });
}
