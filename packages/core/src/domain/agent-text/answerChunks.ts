import { closesFence, fenceOpener, type Fence } from './fence.ts';

const ANSWER_CHUNK_TARGET = 1500;
/** How many times the target a chunk may grow before a split inside an open HTML block is allowed. */
const CONTAINER_OVERRUN_FACTOR = 8;

const HTML_CONTAINERS =
  'details|div|section|article|aside|figure|table|blockquote|center|dl|ol|ul|fieldset|form|nav|header|footer|main';
const HTML_TAG = new RegExp(`<(/?)(?:${HTML_CONTAINERS})(?=[\\s/>])[^>]*?(/?)>`, 'gi');
const CODE_SPAN = /(?<!`)(`+)(?!`)[^`]+\1(?!`)/g;

export interface AnswerChunk {
  index: number;
  markdown: string;
  /** `fnv1aHex` of the markdown. */
  hash: string;
}

/** An answer cut into chunks, which joined give back the answer. */
export interface AnswerChunks {
  chunks: AnswerChunk[];
  /** How many leading chunks stay as they are while the answer grows: all but the last. */
  committed: number;
  /** The length of the text in those chunks. */
  committedLength: number;
}

/**
 * Cuts an answer at blank lines into chunks of about `target` characters. Given the result for an
 * earlier state of the same answer, it keeps the committed chunks and cuts only the text after
 * them, so that an answer costs little while it streams.
 */
export function splitAnswerChunks(
  text: string,
  previous?: AnswerChunks,
  target = ANSWER_CHUNK_TARGET,
): AnswerChunks {
  const kept = committedChunks(text, previous);
  const keptLength = lengthOf(kept);
  const added = splitMarkdownBlocks(text.slice(keptLength), target).map((markdown, position) => ({
    index: kept.length + position,
    markdown,
    hash: fnv1aHex(markdown),
  }));
  const chunks = [...kept, ...added];
  const committed = Math.max(0, chunks.length - 1);
  return { chunks, committed, committedLength: lengthOf(chunks.slice(0, committed)) };
}

/**
 * Cuts Markdown into texts of at least `target` characters. Each ends with a blank line that stands
 * outside fenced code and, up to a limit, outside HTML blocks.
 */
export function splitMarkdownBlocks(text: string, target: number): string[] {
  if (text.length <= target) return text === '' ? [] : [text];

  const lines = text.split('\n');
  const blocks: string[] = [];
  let start = 0;
  let end = 0;
  let fence: Fence | undefined;
  let html = { depth: 0, comment: false };

  for (const [position, line] of lines.entries()) {
    end += line.length + 1;
    if (fence !== undefined) {
      if (closesFence(line, fence)) fence = undefined;
      continue;
    }
    fence = fenceOpener(line);
    if (fence !== undefined) continue;
    html = htmlContainerDepth(line, html.depth, html.comment);

    const isInHtml = html.depth > 0 || html.comment;
    const minLength = isInHtml ? target * CONTAINER_OVERRUN_FACTOR : target;
    if (end - start < minLength || !canSplitAfter(lines, position)) continue;
    blocks.push(text.slice(start, end));
    start = end;
    html = { depth: 0, comment: false };
  }

  if (start < text.length) blocks.push(text.slice(start));
  return blocks;
}

/** Follows one line through the HTML blocks and comments around it. */
function htmlContainerDepth(
  line: string,
  depth: number,
  inComment: boolean,
): { depth: number; comment: boolean } {
  if (!inComment && !line.includes('<')) return { depth, comment: false };

  const text = line.replace(CODE_SPAN, '');
  let outside = '';
  let comment = inComment;
  let from = 0;
  for (;;) {
    const mark = comment ? '-->' : '<!--';
    const at = text.indexOf(mark, from);
    if (!comment) outside += text.slice(from, at === -1 ? undefined : at);
    if (at === -1) return { depth: htmlTagDepth(outside, depth), comment };
    from = at + mark.length;
    comment = !comment;
  }
}

function htmlTagDepth(text: string, depth: number): number {
  if (!text.includes('<')) return depth;

  let result = depth;
  for (const [, closing, selfClosing] of text.matchAll(HTML_TAG)) {
    if (selfClosing) continue;
    result = closing ? Math.max(0, result - 1) : result + 1;
  }
  return result;
}

/** A short fingerprint: 32-bit FNV-1a over the UTF-16 code units. */
export function fnv1aHex(text: string): string {
  let hash = 0x811c9dc5;
  for (let position = 0; position < text.length; position += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(position), 0x01000193);
  }
  return (hash >>> 0).toString(16).padStart(8, '0');
}

function committedChunks(text: string, previous: AnswerChunks | undefined): AnswerChunk[] {
  if (previous === undefined) return [];

  const committed = previous.chunks.slice(0, previous.committed);
  let from = 0;
  for (const { markdown } of committed) {
    if (!text.startsWith(markdown, from)) return [];
    from += markdown.length;
  }
  return committed;
}

function lengthOf(chunks: AnswerChunk[]): number {
  return chunks.reduce((sum, { markdown }) => sum + markdown.length, 0);
}

function canSplitAfter(lines: string[], position: number): boolean {
  const next = lines[position + 1];
  if (next === undefined || lines[position]?.trim() !== '') return false;
  // An indented line may belong to the list item before it.
  return !next.startsWith(' ') && !next.startsWith('\t');
}
