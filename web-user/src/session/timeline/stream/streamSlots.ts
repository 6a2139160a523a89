import type { StreamingState } from '@qd/core/stores/streaming.ts';
import { rowKey } from '@qd/core/timeline/rows.ts';
import type { StreamChunkCache } from './StreamChunkCache.ts';

/**
 * A place at the end of the transcript for something that is still being written. It has the key of
 * the row that will be stored for it, which takes its place without a jump.
 */
export type StreamSlot = ThinkingSlot | AnswerSlot;

export interface ThinkingSlot {
  key: string;
  kind: 'thinking';
  messageId: string;
}

export interface AnswerSlot {
  key: string;
  kind: 'answerChunk';
  messageId: string;
  index: number;
}

/**
 * The slots as JSON text, empty without any: so a list that reads them stays as it is while only text
 * is added to them. What subagents write has no slot.
 */
export function streamSlots(
  state: StreamingState | undefined,
  cache: StreamChunkCache,
  /** Of the last stored row. */
  lastTurnId: string | undefined,
): string {
  const slots: StreamSlot[] = [];
  const liveIds = new Set<string>();
  const turnId = lastTurnId || state?.turnId || 'stream';

  for (const messageId of state?.order ?? []) {
    const thinking = state?.thinking[messageId];
    if (thinking && !thinking.parent) {
      slots.push({ key: rowKey(turnId, 'thinking', messageId), kind: 'thinking', messageId });
    }
    const answer = state?.answers[messageId];
    if (answer && !answer.parent) {
      liveIds.add(messageId);
      for (const { index } of cache.chunks(messageId, answer.text).chunks) {
        const key = rowKey(turnId, 'answerChunk', `${messageId}#${index}`);
        slots.push({ key, kind: 'answerChunk', messageId, index });
      }
    }
  }
  cache.prune(liveIds);
  return slots.length > 0 ? JSON.stringify(slots) : '';
}

export function readStreamSlots(text: string): readonly StreamSlot[] {
  return text === '' ? [] : (JSON.parse(text) as StreamSlot[]);
}
