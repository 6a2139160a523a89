import type { MarkedToken, Token, Tokens } from 'marked';
import type { FootnoteDefToken, FootnoteRefToken } from './footnotes.ts';

/** Stands for a text that could not be read. */
export interface PlainTextToken {
  type: 'plainText';
  raw: string;
}

export interface CodeToken extends Tokens.Code {
  /** The end has not arrived yet. */
  open?: boolean;
}

/** What `Token` can be here: the parser's kinds and our own. Joined, the `raw` texts give the source. */
export type MarkdownToken =
  | Exclude<MarkedToken, Tokens.Code>
  | CodeToken
  | FootnoteDefToken
  | FootnoteRefToken
  | PlainTextToken;

/** Nobody nests deeper on purpose. Beyond this, the source is shown as it is written. */
export const MAX_DEPTH = 40;

/** The tokens directly inside another. */
export function childTokens(parent: Token): readonly Token[] {
  const token = parent as MarkdownToken;
  if (token.type === 'list') return token.items;
  if (token.type === 'table') {
    return [token.header, ...token.rows].flat().flatMap(({ tokens }) => tokens);
  }
  return ('tokens' in token && token.tokens) || [];
}
