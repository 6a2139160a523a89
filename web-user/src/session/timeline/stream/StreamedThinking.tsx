import { THINKING_MIN_MS } from '@qd/core/domain/rows/thinkSeg.ts';
import { use } from 'react';
import { useT } from '#kit/text/useT.ts';
import { LiveRunContext } from '../rows/rowContexts.ts';
import { RunPart } from '../rows/RunPart.tsx';
import { LiveLabel } from './LiveLabel.tsx';
import { useStreamed, type StreamSource } from './streamSource.ts';
import { ThinkingBlock } from './ThinkingBlock.tsx';
import { splitThinkingTitle, thinkingLines } from './thinkingText.ts';

export interface StreamedThinkingProps {
  stream: StreamSource;
  messageId: string;
  /** It follows a thought that will take it in. */
  isJoining?: boolean;
}

/** What the agent is thinking, or has just thought. Short thoughts leave nothing behind. */
export function StreamedThinking({ stream, messageId, isJoining = false }: StreamedThinkingProps) {
  const t = useT();
  const { label } = use(LiveRunContext);
  const thinking = useStreamed(stream, (state) => state?.thinking[messageId]);
  if (!thinking) return null;

  const { text, ended, durationMs = 0 } = thinking;
  if (ended) {
    // A line of its own would come and go within a moment.
    if (isJoining) return null;
    if (durationMs < THINKING_MIN_MS || thinkingLines(text).length === 0) return null;
    return (
      <RunPart kind="think" streaming>
        <ThinkingBlock messageId={messageId} text={text} durationMs={durationMs} />
      </RunPart>
    );
  }

  const { title, lines } = splitThinkingTitle(text);
  if (title === undefined) {
    return (
      <RunPart kind="live" streaming>
        <LiveLabel label={lines.at(-1) ?? t(label)} />
      </RunPart>
    );
  }
  return (
    <RunPart kind="think" streaming>
      <ThinkingBlock messageId={messageId} text={lines.join('\n')} streaming label={title} />
    </RunPart>
  );
}
