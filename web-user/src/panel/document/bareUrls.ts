import { isLocalUrl } from './localAddress.ts';
import type { MarkdownNode, MarkdownTree } from './trees.ts';
import { withoutOpenEnd } from './withoutEnd.ts';

// Markdown ends a bare URL at the next blank. Chinese text has none, so a URL would swallow the rest
// of its sentence, with all Markdown in it. An HTML comment ends it in the right place.

/** Never shown, as all HTML. The character in it keeps it apart from comments that someone wrote. */
const URL_END = '<!--\u2060-->';

/** Dashes, quotes, the ellipsis and everything as wide as a Chinese character. */
const WIDE = /[\u2014\u2018-\u201F\u2026\u2E80-\u9FFF\uF900-\uFAFF\uFF00-\uFFEF]/;
/** Wide characters that words are made of, and paths too. */
const WIDE_LETTER = /[\u3040-\u30FF\u3400-\u9FFF\uF900-\uFAFF]/;
/** What a word in a path stands behind. */
const PATH_OPENER = /[/_\-=(#?&+~]/;

/** Marks the end of each URL that text follows without a blank. */
export function markUrlEnds(source: string): string {
  // In angle brackets, a URL has its end.
  const pieces = source.split(/(?<!<)(?=https?:\/\/|www\.)/i);
  return pieces
    .map((piece) => {
      const run = /^(?:https?:\/\/|www\.)[^\s<]+/i.exec(piece)?.[0] ?? '';
      const [url, tail] = splitLinkTail(run);
      return tail ? url + URL_END + piece.slice(url.length) : piece;
    })
    .join('');
}

/** Takes the marks out of code, addresses and titles, where they are no HTML. */
export function removeUrlEnds(node: MarkdownTree | MarkdownNode): void {
  for (const [name, value] of Object.entries(node)) {
    if (typeof value !== 'string' || !value.includes(URL_END)) continue;
    Object.assign(node, { [name]: value.replaceAll(URL_END, '') });
  }
  if ('children' in node) node.children.forEach(removeUrlEnds);
}

/**
 * Cuts a bare URL where the sentence goes on. Words in Chinese or Japanese stay part of the path of
 * an outside address.
 */
export function splitLinkTail(text: string): [url: string, tail: string] {
  const end = endOfUrl(text);
  if (end === text.length) return [text, ''];
  const url = withoutOpenEnd(text.slice(0, end), `.,;:!?'"*_~`);
  return [url, text.slice(url.length)];
}

function endOfUrl(text: string): number {
  const isLocal = isLocalUrl(text);
  const hostStart = text.includes('//') ? text.indexOf('//') + 2 : 0;
  const pathStart = text.indexOf('/', hostStart);
  let isInWord = false;

  for (let index = 0; index < text.length; index += 1) {
    const character = text.charAt(index);
    if (!WIDE.test(character)) {
      isInWord = false;
      continue;
    }
    const startsWord =
      pathStart !== -1 && index > pathStart && PATH_OPENER.test(text.charAt(index - 1));
    if (isLocal || !WIDE_LETTER.test(character) || !(isInWord || startsWord)) return index;
    isInWord = true;
  }
  return text.length;
}
