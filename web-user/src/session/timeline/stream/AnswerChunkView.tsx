import type { AnswerChunkRow } from '@qd/core/timeline/rows.ts';
import { memo, useState } from 'react';
import { RowView, type RowViewProps } from '../rows/RowView.tsx';
import { StreamSlotView, type StreamSlotViewProps } from './StreamSlotView.tsx';
import type { AnswerSlot } from './streamSlots.ts';

export interface AnswerChunkViewProps
  extends Pick<StreamSlotViewProps, 'stream' | 'cache'>, Omit<RowViewProps, 'row'> {
  chunk: AnswerSlot | AnswerChunkRow;
}

/**
 * One chunk of an answer. What has been written before the user's eyes keeps its elements when it is
 * stored: drawn anew, a long text would hold up a frame, and lose what is selected in it.
 */
export const AnswerChunkView = memo(function AnswerChunkView({
  chunk,
  stream,
  cache,
  ...row
}: AnswerChunkViewProps) {
  const stored = 'markdown' in chunk ? chunk : undefined;
  const [wasWritten] = useState(!stored);
  if (stored && !wasWritten) return <RowView row={stored} {...row} />;
  return (
    <StreamSlotView
      stream={stream}
      cache={cache}
      stored={stored}
      slot={chunk}
      storedRefs={row.refs}
    />
  );
});
