import { use, useEffect, useId, useMemo, useState } from 'react';
import { durationText } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, classNames, Pixels, RowIcon } from '#kit/ui/index.ts';
import { createPageMemory, memoryKey, useRemembered } from '#app/pageMemory.ts';
import { Collapse } from '../rows/Collapse.tsx';
import { UserContext } from '../rows/rowContexts.ts';
import { StepRow } from '../rows/StepRow.tsx';
import { useLingering } from '../rows/useLingering.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { LiveText } from './LiveLabel.tsx';
import './stream.css';
import { boldTitleOf, thinkingLines } from './thinkingText.ts';

export interface ThinkingBlockProps {
  messageId?: string;
  text: string;
  streaming?: boolean;
  durationMs?: number;
  /** What the agent thinks about, while it does. */
  label?: string;
}

/** Thoughts that the user has opened or closed. */
const choices = createPageMemory<boolean>();
/** When text was last added to a thought. */
const writtenAtMs = createPageMemory<number>();
/** A thought is stored this soon after its last words. */
const TAKEOVER_MS = 2000;

/** What the agent thought: open while it thinks, then one line that the user can open again. */
export function ThinkingBlock({
  messageId: givenId,
  text,
  streaming = false,
  durationMs,
  label,
}: ThinkingBlockProps) {
  const t = useT();
  const ownId = useId();
  const messageId = givenId ?? ownId;
  const lines = useMemo(() => thinkingLines(text), [text]);
  const [isFresh] = useState(streaming);
  const wasOpen = useStreamedBefore(messageId, streaming && text);
  const isOpenByItself = useLingering(streaming, '--tv-duration-loop', 1200, wasOpen);
  const { sessionId } = use(UserContext);
  const memory = memoryKey(sessionId, messageId);
  const openedByUser = useRemembered(choices, memory);

  const hasText = lines.length > 0;
  const open = hasText && (openedByUser ?? isOpenByItself);
  const finishedLabel =
    durationMs === undefined
      ? t(texts.thought)
      : t(texts.thoughtFor, { d: t(durationText(durationMs)) });

  return (
    <div className={classNames('ar-think', open && 'open', streaming && 'run')}>
      <StepRow
        icon={streaming && label === undefined ? <Pixels /> : <RowIcon name="brain" />}
        open={open}
        onToggle={hasText ? () => choices.set(memory, !open) : undefined}
      >
        {streaming ? (
          <LiveText label={label ?? t(texts.thinking)} />
        ) : (
          <span className="ar-lb">{finishedLabel}</span>
        )}
      </StepRow>
      {hasText && (
        <Collapse open={open}>
          <div className="ar-rsn">
            {lines.map((line, index) => {
              const title = boldTitleOf(line);
              const hasJustCome = streaming && isFresh && index === lines.length - 1;
              return (
                <p key={index} className={hasJustCome ? 'nw' : undefined}>
                  {title === undefined ? <AnyText>{line}</AnyText> : <b>{title}</b>}
                </p>
              );
            })}
          </div>
        </Collapse>
      )}
    </div>
  );
}

/** Whether a thought takes the place of one that was being written, which then closes slowly. */
function useStreamedBefore(messageId: string, streamedText: string | false): boolean {
  const [wasStreamed] = useState(
    () => performance.now() - (writtenAtMs.get(messageId) ?? -Infinity) < TAKEOVER_MS,
  );
  useEffect(() => {
    if (streamedText !== false) writtenAtMs.set(messageId, performance.now());
  }, [messageId, streamedText]);
  return wasStreamed;
}
