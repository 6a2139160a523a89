import { fnv1aHex } from '@qd/core/domain/agent-text/answerChunks.ts';
import { createLruCache } from '@qd/core/lruCache.ts';
import { Lexer, Marked, type MarkedExtension, type Token } from 'marked';
import markedCjkFriendly from 'marked-cjk-friendly';
import { bareUrl } from './bareUrl.ts';
import { footnoteDef, footnoteRef } from './footnotes.ts';
import { lexWithinBudget } from './inlineBudget.ts';
import { EMPTY_REFS, type MarkdownRefs } from './refs.ts';
import { singleTilde } from './singleTilde.ts';
import { tableLimit } from './tableLimit.ts';

const OPTIONS: MarkedExtension = {
  gfm: true,
  extensions: [bareUrl, footnoteRef, footnoteDef, singleTilde],
  tokenizer: {
    ...tableLimit,
    // A line that begins with a line break is one of text, and not a block of HTML.
    html: (source) => (/^ {0,3}<br\s*\/?>/i.test(source) ? undefined : false),
  },
};
const standardParser = new Marked(OPTIONS);
/** Lets emphasis open and close beside Chinese characters and marks. Slower, so only where needed. */
const cjkParser = new Marked(markedCjkFriendly(), OPTIONS);
const NEEDS_CJK = /[\u0080-\uFFFF][*_~]|[*_~][\u0080-\uFFFF]/;

const MAX_CACHED_TEXTS = 4000;
const MAX_CACHED_CHARACTERS = 4_000_000;

const cache = createLruCache<string, { raw: string; tokens: Token[] }>({
  maxEntries: MAX_CACHED_TEXTS,
  maxSize: MAX_CACHED_CHARACTERS,
  sizeOf: ({ raw }) => raw.length,
});

/** The content of lines, of texts that still grow. */
const recentLines = createLruCache<string, Token[]>({ maxEntries: 1000 });

/** Reads a text into its blocks. What can't be read is one block of plain text. */
export function lexMarkdown(text: string, refs: MarkdownRefs = EMPTY_REFS): Token[] {
  return lex(text, refs, true);
}

/** The same for a text that won't change: gives the same blocks every time it's asked. */
export function lexCached(
  text: string,
  refs: MarkdownRefs = EMPTY_REFS,
  hash: string = fnv1aHex(text),
): Token[] {
  const key = `${text.length}:${hash}:${refs.linksKey}`;
  const known = cache.get(key);
  if (known?.raw === text) return known.tokens;

  const tokens = lex(text, refs, false);
  cache.set(key, { raw: text, tokens });
  return tokens;
}

/** The outer blocks of a text, without what is in their lines. Takes a fraction of the time. */
export function lexOuterBlocks(text: string): Token[] {
  return orPlainText(text, () => new Lexer(standardParser.defaults).blockTokens(text));
}

function lex(text: string, refs: MarkdownRefs, isGrowing: boolean): Token[] {
  const isCjk = NEEDS_CJK.test(text);
  const lexer = new Lexer((isCjk ? cjkParser : standardParser).defaults);
  if (refs.linksKey) Object.assign(lexer.tokens.links, refs.links);

  return orPlainText(text, () => {
    lexer.blockTokens(text.replace(/\r\n?/g, '\n'), lexer.tokens);
    const growingLine = lexer.inlineQueue.at(-1);
    for (const line of lexer.inlineQueue) {
      lexer.state.inRawBlock = false;
      // While a list grows, all its items but the last are what they were a moment ago.
      const mayStay = isGrowing && line !== growingLine && !line.src.includes('<');
      const key = mayStay && `${isCjk}${refs.linksKey}:${line.src}`;
      const known = key && recentLines.get(key);
      if (known) {
        for (const token of known) line.tokens.push(token);
        continue;
      }
      // The box of a task may be there already, and isn't part of the line.
      const start = line.tokens.length;
      lexWithinBudget(lexer, line.src, line.tokens, { isCjk, usesPlans: isGrowing });
      if (key) recentLines.set(key, line.tokens.slice(start));
    }
    return lexer.tokens;
  });
}

function orPlainText(text: string, read: () => Token[]): Token[] {
  try {
    return read();
  } catch {
    // Nested too deeply, or a fault of the parser: the reader still gets every word.
    return [{ type: 'plainText', raw: text }];
  }
}
