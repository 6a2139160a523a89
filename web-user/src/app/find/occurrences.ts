/** Lower case, with every character at its old place: few letters become longer, and those stay. */
export function foldCase(text: string): string {
  const lower = text.toLowerCase();
  if (lower.length === text.length) return lower;
  return Array.from(text, (character) => {
    const own = character.toLowerCase();
    return own.length === character.length ? own : character;
  }).join('');
}

/** Where a text holds another, from the left and without overlaps. Both are folded already. */
export function* occurrencesOf(needle: string, text: string): Generator<number> {
  let at = text.indexOf(needle);
  while (at !== -1) {
    yield at;
    at = text.indexOf(needle, at + needle.length);
  }
}
