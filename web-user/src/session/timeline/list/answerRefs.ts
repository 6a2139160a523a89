import type { AnswerChunkRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { collectRefs, type MarkdownRefs } from '#kit/markdown/index.ts';

export interface AnswerRefs {
  /** What the links and footnotes of the whole answer refer to of which a row shows a chunk. */
  refsAt: (rows: readonly TimelineRow[], index: number) => MarkdownRefs | undefined;
}

interface Known {
  chunks: readonly AnswerChunkRow[];
  refs: MarkdownRefs | undefined;
}

/** Reads the definitions of an answer when one of its rows is drawn, and once as long as it stays. */
export function createAnswerRefs(): AnswerRefs {
  const knownByMessage = new Map<string, Known>();

  return {
    refsAt(rows, index) {
      const row = rows[index];
      if (row?.kind !== 'answerChunk') return undefined;

      const { messageId } = row;
      const known = knownByMessage.get(messageId);
      const chunks = chunksAround(rows, index, messageId);
      const isKnown =
        known?.chunks.length === chunks.length &&
        chunks.every((chunk, position) => chunk === known.chunks[position]);
      if (isKnown) return known.refs;

      const hasDefinitions = chunks.some(({ markdown }) => markdown.includes(']:'));
      const text = chunks.map(({ markdown }) => markdown).join('');
      const refs = hasDefinitions ? collectRefs(text, known?.refs) : undefined;
      knownByMessage.set(messageId, { chunks, refs });
      return refs;
    },
  };
}

/** The chunks of an answer, which follow each other. */
function chunksAround(
  rows: readonly TimelineRow[],
  index: number,
  messageId: string,
): AnswerChunkRow[] {
  const isSame = (row: TimelineRow | undefined): row is AnswerChunkRow =>
    row?.kind === 'answerChunk' && row.messageId === messageId;
  let start = index;
  while (isSame(rows[start - 1])) start -= 1;

  const chunks: AnswerChunkRow[] = [];
  for (let at = start; at < rows.length; at += 1) {
    const row = rows[at];
    if (!isSame(row)) break;
    chunks.push(row);
  }
  return chunks;
}
