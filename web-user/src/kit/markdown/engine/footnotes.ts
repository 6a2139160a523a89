import type { TokenizerExtension, Tokens } from 'marked';

// Neither extension tells the parser where it could start. The parser stops at every `[` by itself,
// and a definition can't interrupt a paragraph; a search ahead from every piece of text would only
// make long paragraphs slow.

export interface FootnoteRefToken {
  type: 'footnoteRef';
  raw: string;
  id: string;
}

export interface FootnoteDefToken {
  type: 'footnoteDef';
  raw: string;
  id: string;
  tokens: Tokens.Generic[];
}

const REFERENCE = /^\[\^([^[\]\s^]+)\](?!:)/;
/** A line, and all lines after it that are indented. */
const DEFINITION = /^ {0,3}\[\^([^[\]\s^]+)\]:[ \t]*([^\n]*(?:\n(?: {2}|\t)[ \t]*[^ \t\n][^\n]*)*)/;

export const footnoteRef: TokenizerExtension = {
  name: 'footnoteRef',
  level: 'inline',
  tokenizer(source): FootnoteRefToken | undefined {
    const [raw, id] = REFERENCE.exec(source) ?? [];
    return raw === undefined || id === undefined ? undefined : { type: 'footnoteRef', raw, id };
  },
};

export const footnoteDef: TokenizerExtension = {
  name: 'footnoteDef',
  level: 'block',
  tokenizer(source): FootnoteDefToken | undefined {
    const [raw, id, lines] = DEFINITION.exec(source) ?? [];
    if (raw === undefined || id === undefined || lines === undefined) return undefined;
    const text = lines.replace(/\n[ \t]+/g, '\n').trim();
    return { type: 'footnoteDef', raw, id, tokens: this.lexer.inline(text) };
  },
};
