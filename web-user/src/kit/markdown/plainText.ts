/*
 * Lexes Markdown and walks its tokens in two layers: `blockParts` turns blocks into texts and line
 * break counts, and `inlineText` gathers the words within them. `lineText` stands between the two
 * and folds the white space of each line. `plainTextOf` joins the parts last, so no block has to
 * know its neighbours. Both walks carry a depth and give the raw source once it passes
 * `MAX_DEPTH`, which bounds the recursion.
 */
import type { Token } from 'marked';
import { commonWords } from '../text/commonWords.ts';
import { translate } from '../text/language.ts';
import { decodeEntities } from './engine/entities.ts';
import { isLineBreak, textOfHtml } from './engine/htmlTags.ts';
import { lexCached } from './engine/lexer.ts';
import { EMPTY_REFS, type MarkdownRefs } from './engine/refs.ts';
import { MAX_DEPTH, type MarkdownToken } from './engine/tokens.ts';

// Markdown as plain text, for copying and searching. Blocks become texts with numbers between them:
// how many line breaks must stand there at least.

type Part = string | number;

/** Keeps a line break that the author wants through the folding of all others. */
const HARD_BREAK = '\0';

/** What a reader sees of a text, without its markup. Addresses of links are dropped. */
export function plainTextOf(
  markdown: string,
  refs: MarkdownRefs = EMPTY_REFS,
  hash?: string,
): string {
  const parts = lexCached(markdown, refs, hash).flatMap((token) => blockParts(token, refs, 0));

  let text = '';
  let lineBreaks = 0;
  for (const part of parts) {
    if (typeof part === 'number') {
      // The larger wish wins and they don't add up: a heading's 1 followed by a paragraph's 2
      // gives two breaks, which is one blank line.
      lineBreaks = Math.max(lineBreaks, part);
    } else if (part !== '') {
      // Breaks are written only between two texts, so the result neither starts nor ends with
      // those that blocks ask for. An empty text is skipped and leaves the count as it is.
      text += (text && '\n'.repeat(lineBreaks)) + part;
      lineBreaks = 0;
    }
  }
  return text;
}

function blockParts(block: Token, refs: MarkdownRefs, depth: number): Part[] {
  const token = block as MarkdownToken;
  const inside = depth + 1;
  if (inside > MAX_DEPTH) return [1, token.raw, 1];

  switch (token.type) {
    case 'space':
    case 'def':
      return [];
    case 'heading':
      return [1, lineText(token.tokens, refs, inside), 1];
    case 'paragraph':
      return [2, lineText(token.tokens, refs, inside), 2];
    case 'text':
      return [2, lineText([token], refs, inside), 2];
    case 'code':
      return [1, token.text, 1];
    case 'blockquote':
      return [1, ...token.tokens.flatMap((child) => blockParts(child, refs, inside)), 1];
    // A rule has no text of its own; it only keeps its neighbours on separate lines.
    case 'hr':
      return [1];
    case 'list':
      // An item's own text goes in without the 2 that the `text` case above would put around it,
      // so `- one` and `- two` stand on adjacent lines. Paragraphs in an item still get their
      // blank line.
      return token.items.flatMap((item) => [
        1,
        ...item.tokens.flatMap((child) =>
          child.type === 'text' ? lineText([child], refs, inside) : blockParts(child, refs, inside),
        ),
        1,
      ]);
    case 'checkbox':
      return [];
    case 'table':
      return [token.header, ...token.rows].flatMap((cells) => [
        1,
        cells.map(({ tokens }) => lineText(tokens, refs, inside)).join('\t'),
        1,
      ]);
    case 'footnoteDef': {
      // A note that has no number keeps its id as the mark.
      const mark = refs.footnotes.get(token.id)?.n ?? token.id;
      return [1, `${mark} ${lineText(token.tokens, refs, inside)}`, 1];
    }
    case 'html':
      return [1, decodeEntities(textOfHtml(token.raw)).trim(), 1];
    default:
      return [2, token.raw, 2];
  }
}

/** The same of what is in one line, such as the description of an image. */
export function lineText(tokens: readonly Token[], refs: MarkdownRefs, depth = 0): string {
  // The order matters: the soft breaks become spaces first, and only then do the marks of
  // `HARD_BREAK` become line breaks. The folding after that leaves `\n` out of its class, so the
  // wanted breaks survive it and lose just the spaces beside them.
  return inlineText(tokens, refs, depth)
    .replaceAll('\n', ' ')
    .replaceAll(HARD_BREAK, '\n')
    .replace(/[ \t\r\f\v]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .trim();
}

function inlineText(tokens: readonly Token[], refs: MarkdownRefs, depth: number): string {
  if (depth > MAX_DEPTH) return tokens.map(({ raw }) => raw).join('');

  const textOf = (token: MarkdownToken): string => {
    switch (token.type) {
      case 'strong':
      case 'em':
      case 'del':
      case 'link':
        return inlineText(token.tokens, refs, depth + 1);
      case 'codespan':
        return token.text;
      case 'br':
        return HARD_BREAK;
      case 'image':
        return inlineText(token.tokens, refs, depth + 1) || translate(commonWords.image);
      case 'footnoteRef':
        return String(refs.footnotes.get(token.id)?.n ?? token.raw);
      case 'text':
        // Such a token can carry inline tokens of its own; its `text` would still have the markup
        // in it.
        if ('tokens' in token && token.tokens) return inlineText(token.tokens, refs, depth + 1);
        return decodeEntities(token.text);
      case 'escape':
        return decodeEntities(token.text);
      case 'html':
        return isLineBreak(token.raw) ? HARD_BREAK : decodeEntities(textOfHtml(token.raw));
      case 'checkbox':
        return '';
      default:
        return token.raw;
    }
  };
  return tokens.map((token) => textOf(token as MarkdownToken)).join('');
}
