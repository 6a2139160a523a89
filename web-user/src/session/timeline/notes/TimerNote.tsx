/*
 * Draws a note about a timer and lets the user renew it from there. A click runs `renew`, which
 * waits for `renewTimer` from the context and stores the outcome in `renewals`; `useRemembered`
 * reads it back, and the note shows its message. The outcome is kept outside the component, while
 * `isBusy` belongs to the mounted note alone.
 */
import { sessionTimerTexts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import type { NoticeTimer } from '@qd/core/domain/fold/timelineItem.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { use, useState } from 'react';
import { errorTextPair } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames } from '#kit/ui/index.ts';
import { createPageMemory, memoryKey, useRemembered } from '#app/pageMemory.ts';
import { NotesContext, UserContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { Note } from './Note.tsx';

interface Renewal {
  ok: boolean;
  msg: TextPair;
}

/** How the last renewal from each note went. */
const renewals = createPageMemory<Renewal>();

export interface TimerNoteProps extends RowProps<'status'> {
  timer: NoticeTimer;
}

/** What happened to a timer of the session. One that runs out soon can be renewed. */
export function TimerNote({ row, timer }: TimerNoteProps) {
  const t = useT();
  const { sessionId } = use(UserContext);
  const { renewTimer } = use(NotesContext);
  // Session and row together name the note, so each has its own outcome.
  const ownKey = memoryKey(sessionId, row.key);
  const renewal = useRemembered(renewals, ownKey);
  const [isBusy, setIsBusy] = useState(false);

  // A failed renewal is caught and stored as an outcome, so the click handler can drop the
  // promise.
  async function renew(): Promise<void> {
    setIsBusy(true);
    try {
      await renewTimer?.(timer.taskId);
      // Success takes the button away. After a failure it stays, and the next outcome replaces
      // this one under the same key.
      renewals.set(ownKey, { ok: true, msg: sessionTimerTexts.renewDone });
    } catch (error) {
      // Stored as a pair of texts, so the language is chosen when the note is drawn.
      const msg = formatPair(sessionTimerTexts.renewFailed, { why: errorTextPair(error) });
      renewals.set(ownKey, { ok: false, msg });
    } finally {
      // Runs after a failure too, or the button would stay busy and couldn't be used again.
      setIsBusy(false);
    }
  }

  const isWarning = row.tone === 'warning';
  return (
    <Note
      look="rn"
      icon={isWarning ? 'warnline' : 'info'}
      className={isWarning ? 'is-warn' : undefined}
      data-timer-action={timer.action}
    >
      <span>{row.msg ? t(row.msg) : row.text}</span>
      {timer.renewable && renewTimer && !renewal?.ok && (
        <Button variant="plain" size="sm" busy={isBusy} onClick={() => void renew()}>
          {t(sessionTimerTexts.renew)}
        </Button>
      )}
      {renewal && (
        <small className={classNames('note-res', !renewal.ok && 'is-bad')}>{t(renewal.msg)}</small>
      )}
    </Note>
  );
}
