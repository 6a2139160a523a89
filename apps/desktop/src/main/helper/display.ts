/** What shows as nothing, breaks the line or turns the direction of what follows. */
const UNSEEN =
  /[\p{Cc}\u200B-\u200F\u2028-\u202E\u2066-\u2069\uFEFF]|(?![\uFE0E\uFE0F])\p{Default_Ignorable_Code_Point}/gu;

/** A name from elsewhere, as one line of at most `max` characters in a box that asks the user. */
export function displayText(text: unknown, fallback: string, max = 60): string {
  const line = lineOf(text);
  if (!line) return fallback;
  const characters = Array.from(line);
  return characters.length > max ? `${characters.slice(0, max - 1).join('')}…` : line;
}

/** A path as one line. A long one loses its middle, since both ends tell where it leads. */
export function displayPath(text: unknown, max = 200): string {
  const line = lineOf(text);
  const characters = Array.from(line);
  if (characters.length <= max) return line;
  const head = Math.ceil((max - 1) * 0.4);
  const tail = max - 1 - head;
  return `${characters.slice(0, head).join('')}…${characters.slice(-tail).join('')}`;
}

/** Empty when nothing of it would be seen. */
function lineOf(text: unknown): string {
  const line =
    typeof text === 'string' ? text.replace(UNSEEN, ' ').replace(/\s+/g, ' ').trim() : '';
  return /[^\s\uFE0E\uFE0F]/.test(line) ? line : '';
}
