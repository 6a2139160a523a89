/**
 * The text without the characters of `set` at its end. By hand, since a pattern for the end takes
 * minutes when it meets long runs of such characters elsewhere.
 */
export function withoutEnd(text: string, set: string): string {
  let end = text.length;
  while (end > 0 && set.includes(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end);
}

/** Also drops closing brackets at the end that nothing in the text opens. */
export function withoutOpenEnd(text: string, set: string): string {
  let rest = withoutEnd(text, set);
  let surplus = count(rest, ')') - count(rest, '(');
  while (surplus > 0 && rest.endsWith(')')) {
    rest = withoutEnd(rest.slice(0, -1), set);
    surplus -= 1;
  }
  return rest;
}

function count(text: string, character: string): number {
  return text.split(character).length - 1;
}
