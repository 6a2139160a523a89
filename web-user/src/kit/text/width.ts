// Texts measured in columns: Chinese characters and emoji are about twice as wide as Latin letters.

const ELLIPSIS = '…';
/** How far a cut at the end may move back to keep a word whole. */
const WORD_REACH = 10;
const WORD_CHARACTER = /[a-z0-9]/i;

function charWidth(character: string): 1 | 2 {
  return (character.codePointAt(0) ?? 0) >= 0x1100 ? 2 : 1;
}

export function displayWidth(text: string): number {
  let width = text.length;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    // An emoji has two units already.
    const isHalf = unit >= 0xd800 && unit <= 0xdfff;
    if (unit >= 0x1100 && !isHalf) width += 1;
  }
  return width;
}

/** Cuts names and paths in the middle: their beginning and their end tell most. */
export function middleEllipsis(text: string, max = 28): string {
  if (displayWidth(text) <= max) return text;

  const characters = Array.from(text);
  const headMax = Math.ceil((max - 1) * 0.55);
  const tailMax = max - 1 - headMax;
  const head = characters.slice(0, countWithin(characters, headMax));
  const tailLength = countWithin(characters.toReversed(), tailMax);
  const tail = characters.slice(characters.length - tailLength);
  return [...head, ELLIPSIS, ...tail].join('');
}

/** Cuts sentences at their end, between two words where one is near. */
export function truncateEnd(text: string, max: number): string {
  if (displayWidth(text) <= max) return text;

  const characters = Array.from(text);
  let length = countWithin(characters, max - 1);
  const cutsWord = [characters[length - 1], characters[length]].every(
    (character) => character !== undefined && WORD_CHARACTER.test(character),
  );
  if (cutsWord) {
    const space = characters.lastIndexOf(' ', length - 1);
    if (space > 0 && length - space <= WORD_REACH) length = space;
  }
  return (
    characters
      .slice(0, length)
      .join('')
      .replace(/[\s·,.-]+$/, '') + ELLIPSIS
  );
}

/** How many characters from the start fit into the columns. */
function countWithin(characters: readonly string[], max: number): number {
  let width = 0;
  for (const [position, character] of characters.entries()) {
    width += charWidth(character);
    if (width > max) return position;
  }
  return characters.length;
}
