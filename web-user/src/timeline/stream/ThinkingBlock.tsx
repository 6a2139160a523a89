/*
 * Draws the agent's thinking as a row that folds. Without text it is closed; otherwise the user's
 * last choice decides, and until there is one, useLingering does, from the streaming flag. The
 * head shows a live label while streaming and afterwards a finished one, with the duration if it
 * is known.
 */
import { useMemo, useState } from 'react';
import { durationText } from '../../session-display/index.ts';
import { useT } from '../../text/useT.ts';
import { classNames, Pixels, RowIcon } from '../../ui/index.ts';
import { Collapse } from '../rows/Collapse.tsx';
import { StepRow } from '../rows/StepRow.tsx';
import { useLingering } from '../rows/useLingering.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { LiveText } from './LiveLabel.tsx';
import './stream.css';
import { boldTitleOf, thinkingLines } from './thinkingText.ts';

export interface ThinkingBlockProps {
  text: string;
  streaming?: boolean;
  durationMs?: number;
  /** What the agent thinks about, while it does. */
  label?: string;
}

/** What the agent thought: open while it thinks, then one line that the user can open again. */
export function ThinkingBlock({ text, streaming = false, durationMs, label }: ThinkingBlockProps) {
  const t = useT();
  const lines = useMemo(() => thinkingLines(text), [text]);
  // Keeps the value of the first render, so only a block that was mounted while streaming marks
  // its newest line as just come.
  const [isFresh] = useState(streaming);
  const [openedByUser, setOpenedByUser] = useState<boolean>();
  const isOpenByItself = useLingering(streaming, '--tv-duration-loop', 1200);

  const hasText = lines.length > 0;
  // A user's `false` has to win over `isOpenByItself`, which `||` would not allow; only undefined,
  // before the first press, falls through.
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
        onToggle={hasText ? () => setOpenedByUser(!open) : undefined}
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
                  {title === undefined ? line : <b>{title}</b>}
                </p>
              );
            })}
          </div>
        </Collapse>
      )}
    </div>
  );
}
