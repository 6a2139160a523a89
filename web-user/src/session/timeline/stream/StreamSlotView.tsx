import { memo } from 'react';
import type { StreamChunkCache } from './StreamChunkCache.ts';
import { StreamedAnswerChunk, type StreamedAnswerChunkProps } from './StreamedAnswerChunk.tsx';
import { StreamedThinking } from './StreamedThinking.tsx';
import type { StreamSlot } from './streamSlots.ts';
import type { StreamSource } from './streamSource.ts';

export interface StreamSlotViewProps extends Pick<
  StreamedAnswerChunkProps,
  'stored' | 'storedRefs'
> {
  stream: StreamSource;
  slot: StreamSlot;
  cache: StreamChunkCache;
  /** The slot follows a thought, which takes in another one. */
  isAfterThought?: boolean;
}

/** What is being written in one slot. It follows the stream by itself, so that the list needn't. */
export const StreamSlotView = memo(function StreamSlotView({
  stream,
  slot,
  cache,
  stored,
  storedRefs,
  isAfterThought,
}: StreamSlotViewProps) {
  const { messageId } = slot;
  if (slot.kind === 'thinking') {
    return <StreamedThinking stream={stream} messageId={messageId} isJoining={isAfterThought} />;
  }
  return (
    <StreamedAnswerChunk
      stream={stream}
      messageId={messageId}
      cache={cache}
      stored={stored}
      storedRefs={storedRefs}
      index={slot.index}
    />
  );
});
