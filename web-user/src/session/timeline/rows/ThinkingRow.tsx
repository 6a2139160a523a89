import { THINKING_MIN_MS } from '@qd/core/domain/rows/thinkSeg.ts';
import { ThinkingBlock } from '../stream/ThinkingBlock.tsx';
import { thinkingLines } from '../stream/thinkingText.ts';
import type { RowProps } from './rowRenderer.ts';
import { RunPart } from './RunPart.tsx';

/** What the agent thought at one point, where it was long enough to matter. */
export function ThinkingRow({ row }: RowProps<'thinking'>) {
  const { text, durationMs = 0 } = row.segment ?? row;
  if (row.merged || durationMs < THINKING_MIN_MS || thinkingLines(text).length === 0) return null;

  return (
    <RunPart kind="think">
      <ThinkingBlock messageId={row.messageId} text={text} durationMs={durationMs} />
    </RunPart>
  );
}
