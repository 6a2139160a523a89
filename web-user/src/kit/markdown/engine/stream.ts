import { closesFence, fenceOpener } from '@qd/core/domain/agent-text/fence.ts';
import type { Token } from 'marked';
import remend from 'remend';
import { containerDepthAfter } from './htmlTags.ts';
import { lexMarkdown, lexOuterBlocks } from './lexer.ts';
import { EMPTY_REFS, type MarkdownRefs } from './refs.ts';
import type { CodeToken, MarkdownToken } from './tokens.ts';

// A text that still grows is cut in two. What later text can't change any more is done: it is read and
// drawn once. The tail is read again at every step.

export interface StreamSplit {
  done: string[];
  tail: string;
}

/** An HTML container that stays open holds back what is in it, but no more than this. */
const MAX_PIECE_LENGTH = 4000;
/** Beyond this, a tail isn't prose, and completing it would take longer than reading it. */
const MAX_COMPLETED_LENGTH = 10_000;
const ITEM_OR_ROW = /^\s*(?:\||(?:[-*+]|\d+[.)])(?:\s|$))/;
const UNFINISHED_FOOTNOTE = /\[\^[^[\]\s^]*$/;
/**
 * A line that may still become a list item, a table, code or a tag. Shown at once, a dash under a
 * paragraph would make a heading of it for a moment.
 */
const UNDECIDED_LINE = /^(?:[-=|*_][-=|*_: ]*|`{1,2}|~{1,2}|<)$/;

/** The tail is the last block, together with an HTML container that is open around it. */
export function splitStream(source: string): StreamSplit {
  const text = source.replace(/\r\n?/g, '\n');
  const tokens = lexOuterBlocks(text);
  const last = tokens.findLastIndex(({ type }) => type !== 'space');

  const done: string[] = [];
  let piece = '';
  let depth = 0;
  for (const [index, token] of tokens.slice(0, Math.max(0, last)).entries()) {
    piece += token.raw;
    depth = containerDepthAfter(token, depth);
    // The blank lines behind a block belong to it.
    if (index + 1 < last && tokens[index + 1]?.type === 'space') continue;
    if (depth > 0 && piece.length <= MAX_PIECE_LENGTH) continue;
    done.push(piece);
    piece = '';
    depth = 0;
  }
  // Code inside a container shows as code while it grows.
  if (piece !== '' && tokens[last]?.type === 'code') done.push(piece);

  return { done, tail: text.slice(done.join('').length) };
}

/** Reads a tail as if all that is still open in it were closed at its end. */
export function lexTail(tail: string, refs: MarkdownRefs = EMPTY_REFS): Token[] {
  const openCode = openCodeBlock(tail);
  if (openCode) return [openCode];

  const text = withoutUndecidedLine(tail).replace(UNFINISHED_FOOTNOTE, '');
  const tokens = lexMarkdown(complete(text), refs);
  markOpenCode(tokens);
  return tokens;
}

function withoutUndecidedLine(text: string): string {
  const start = text.lastIndexOf('\n') + 1;
  return UNDECIDED_LINE.test(text.slice(start).trim()) ? text.slice(0, start) : text;
}

function complete(text: string): string {
  const table = newTable(text);
  if (table) return `${closeMarks(table.head)}\n|${'-|'.repeat(table.columns)}`;
  const start = lastLineStart(text);
  return text.slice(0, start) + closeMarks(text.slice(start));
}

function closeMarks(text: string): string {
  return text.length > MAX_COMPLETED_LENGTH ? text : remend(text, { linkMode: 'text-only' });
}

/** A table whose second line, which makes it one, is still on its way. */
function newTable(text: string): { head: string; columns: number } | undefined {
  const [head = '', secondLine = '', rest = ''] = text.split('\n', 3);
  if (!/^ {0,3}\|./.test(head) || /[^ |:-]/.test(secondLine) || rest !== '') return undefined;
  const [, ...cells] = head.trimEnd().replaceAll('\\|', '').split('|');
  const columns = cells.at(-1) === '' ? cells.length - 1 : cells.length;
  const isThere = secondLine.split(/-+/).length > columns;
  return isThere ? undefined : { head, columns };
}

/** Where the last item of a list or row of a table begins: nothing before can still be open. */
function lastLineStart(text: string): number {
  if (text.includes('```') || text.includes('~~~')) return 0;
  for (let end = text.length; end > 0;) {
    const start = text.lastIndexOf('\n', end - 1) + 1;
    if (ITEM_OR_ROW.test(text.slice(start, end))) return start;
    end = start - 1;
  }
  return 0;
}

function openCodeBlock(text: string): CodeToken | undefined {
  const firstEnd = text.indexOf('\n');
  const firstLine = firstEnd === -1 ? text : text.slice(0, firstEnd);
  const fence = fenceOpener(firstLine);
  if (!fence) return undefined;

  const code = firstEnd === -1 ? '' : text.slice(firstEnd + 1);
  const closer = new RegExp(`^ {0,3}\\${fence.char}{${fence.length},}[ \\t]*$`, 'm');
  if (closer.test(code)) return undefined;
  const lang = firstLine.trim().slice(fence.length);
  // The last line may be the beginning of the end.
  const unfinishedEnd = new RegExp(`(?:^|\\n) {0,3}\\${fence.char}{1,${fence.length - 1}}$`);
  const shown = code.replace(/\n$/, '').replace(unfinishedEnd, '');
  return { type: 'code', raw: text, text: shown, lang, open: true };
}

/** Code in a list or a quote is open too, as long as its end is missing. */
function markOpenCode(tokens: readonly Token[]): void {
  const last = tokens.findLast(({ type }) => type !== 'space') as MarkdownToken | undefined;
  if (last?.type === 'list') markOpenCode(last.items.at(-1)?.tokens ?? []);
  if (last?.type === 'blockquote') markOpenCode(last.tokens);
  if (last?.type === 'code') last.open = isOpen(last.raw);
}

function isOpen(code: string): boolean {
  const [first = '', ...lines] = code.split('\n');
  const fence = fenceOpener(first);
  return fence !== undefined && !lines.some((line) => closesFence(line, fence));
}
