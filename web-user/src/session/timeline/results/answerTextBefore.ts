import type { AnswerChunkRow, TimelineRow } from '@qd/core/timeline/rows.ts';

/**
 * The answer directly above a row, as Markdown. `indexHint` is where the row was last; a wrong one
 * only costs a search.
 */
export function answerTextBefore(
  rows: readonly TimelineRow[],
  rowKey: string,
  indexHint = -1,
): string {
  const isThere = rows[indexHint]?.key === rowKey;
  const end = isThere ? indexHint : rows.findIndex(({ key }) => key === rowKey);

  const chunks: AnswerChunkRow[] = [];
  for (let at = end - 1; at >= 0; at -= 1) {
    const row = rows[at];
    if (row?.kind === 'media' && !row.parent) continue;
    if (row?.kind !== 'answerChunk' || row.parent) break;
    chunks.push(row);
  }

  let text = '';
  let messageId: string | undefined;
  for (const chunk of chunks.toReversed()) {
    if (text !== '' && chunk.messageId !== messageId) text += '\n\n';
    text += chunk.markdown;
    messageId = chunk.messageId;
  }
  return text.trim();
}
