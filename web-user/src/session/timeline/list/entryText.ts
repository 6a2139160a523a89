import type { StreamingState } from '@qd/core/stores/streaming.ts';
import type { Language } from '@qd/core/text.ts';
import { rowPlainText } from '../find/rowPlainText.ts';
import { stripMarkdown } from '../find/stripMarkdown.ts';
import type { StreamChunkCache } from '../stream/StreamChunkCache.ts';
import type { ListEntry } from './listEntries.ts';

export interface EntryTextOptions {
  language: Language;
  /** What is being written at this moment. */
  state: StreamingState | undefined;
  chunks: StreamChunkCache;
  isRough?: boolean | undefined;
}

/** What one place in the list says. */
export function entryText(
  entry: ListEntry | undefined,
  { language, state, chunks, isRough }: EntryTextOptions,
): string {
  if (entry?.type === 'row') {
    const { row } = entry;
    return isRough && row.kind === 'answerChunk'
      ? stripMarkdown(row.markdown)
      : rowPlainText(row, language);
  }
  if (entry?.type !== 'slot') return '';

  const { slot } = entry;
  if (slot.kind === 'thinking') return state?.thinking[slot.messageId]?.text ?? '';
  const text = state?.answers[slot.messageId]?.text ?? '';
  return stripMarkdown(chunks.chunks(slot.messageId, text).chunks[slot.index]?.markdown ?? '');
}
