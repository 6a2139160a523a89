import { isUsageLimitStop } from '@qd/core/domain/notices/autoResume.ts';
import { use, useEffect, useState } from 'react';
import { PAGE_MARKS } from '#app/shortcuts/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Button, Chevron, goOnAt } from '#kit/ui/index.ts';
import { NotesContext, UserContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { NoteActionLink } from './NoteActionLink.tsx';
import { markRetried, useIsRecovered } from './recoveredErrors.ts';
import { RecoveredCard, StoppedCard } from './StoppedCard.tsx';
import { useErrorText } from './useErrorText.ts';

/** How long a retry may take to show in the transcript, before it can be asked for again. */
const RETRY_BUSY_MS = 8000;

/** An error that ended the agent's work. The last one of a session at rest can be retried. */
export function ErrorCard({ row }: RowProps<'error'>) {
  const { sessionId } = use(UserContext);
  const isRecovered = useIsRecovered(sessionId, row.key);
  return <div className="tl-note">{isRecovered ? <RecoveredCard /> : <OpenError row={row} />}</div>;
}

function OpenError({ row }: RowProps<'error'>) {
  const t = useT();
  const { sessionId } = use(UserContext);
  const { retryKey, resend, resume } = use(NotesContext);
  const { text, detail } = useErrorText(row);

  // A usage limit stops the agent in the middle of its work, which is still there to go on with.
  const canResume = resume !== undefined && isUsageLimitStop(row);
  const goOn = canResume ? resume : resend;
  const canGoOn = goOn !== undefined && retryKey === row.key;

  return (
    <StoppedCard>
      <p>
        <AnyText>{text}</AnyText>
      </p>
      {detail && (
        <details className="tl-err-detail">
          <summary>
            {t(commonWords.details)}
            <Chevron dir="right" size={12} />
          </summary>
          <p>
            <AnyText>{detail}</AnyText>
          </p>
        </details>
      )}
      {(canGoOn || row.action) && (
        <div className="tl-err-acts">
          {canGoOn && (
            <GoOnButton
              label={t(canResume ? texts.resume : commonWords.retry)}
              busyLabel={t(canResume ? texts.resuming : texts.retrying)}
              onClick={() => {
                markRetried(sessionId, row.key);
                goOn();
              }}
            />
          )}
          {row.action && <NoteActionLink action={row.action} />}
        </div>
      )}
    </StoppedCard>
  );
}

interface GoOnButtonProps {
  label: string;
  busyLabel: string;
  onClick: () => void;
}

function GoOnButton({ label, busyLabel, onClick }: GoOnButtonProps) {
  const [isBusy, setIsBusy] = useState(false);
  useEffect(() => {
    if (!isBusy) return undefined;
    const timer = setTimeout(() => setIsBusy(false), RETRY_BUSY_MS);
    return () => clearTimeout(timer);
  }, [isBusy]);

  return (
    <Button
      size="sm"
      className="tl-err-btn"
      busy={isBusy}
      onClick={({ currentTarget }) => {
        // The button goes as soon as the agent works again, and would take the focus with it.
        const pane = currentTarget.closest(`[${PAGE_MARKS.pane}]`);
        goOnAt(pane?.querySelector<HTMLElement>('[data-kb="composer"]'));
        setIsBusy(true);
        onClick();
      }}
    >
      {isBusy ? busyLabel : label}
    </Button>
  );
}
