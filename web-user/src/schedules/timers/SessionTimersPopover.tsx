import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import type { NewTimerForm } from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerPanelTexts as texts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import { useRef, useState } from 'react';
import { useForm } from '#app/typed/index.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  classNames,
  disabledClickProps,
  Icon,
  IconButton,
  Spinner,
  Status,
} from '#kit/ui/index.ts';
import { focusSoon } from './focusSoon.ts';
import { EMPTY_TIMER, SessionTimerForm } from './SessionTimerForm.tsx';
import { SessionTimerItem, type TimerActionName } from './SessionTimerItem.tsx';
import './timers.css';
import type { TimerActionResult } from './sessionTimers.ts';
import type { SessionTimers } from './useSessionTimers.ts';

export interface SessionTimersPopoverProps {
  timers: SessionTimers;
  onClose: () => void;
}

/** The timers of a chat, one action at a time. */
export function SessionTimersPopover({ timers, onClose }: SessionTimersPopoverProps) {
  const t = useT();
  const box = useRef<HTMLDivElement>(null);
  const newButton = useRef<HTMLButtonElement>(null);
  const [busy, setBusy] = useState<'new' | { taskId: string }>();
  const [result, setResult] = useState<TimerActionResult>();
  const { sessionId } = timers;
  const form = useForm<NewTimerForm>(`timer:${sessionId}`, EMPTY_TIMER);
  const [isFormOpen, setIsFormOpen] = useState(false);
  const showsForm = isFormOpen || form.isChanged;
  const { data, error, loading, reload } = timers.list;
  const isBusy = busy !== undefined;

  async function perform(
    marker: NonNullable<typeof busy>,
    action: () => Promise<TimerActionResult>,
  ): Promise<boolean> {
    setBusy(marker);
    setResult(undefined);
    const outcome = await action();
    setBusy(undefined);
    setResult(outcome);
    return outcome.ok;
  }

  async function act(name: TimerActionName, task: ScheduleTask): Promise<void> {
    await perform({ taskId: task.task_id }, () => timers[name](task));
    // The row may be gone, and its buttons with it.
    focusSoon(() => box.current);
  }

  async function create(): Promise<void> {
    if (isBusy) return;
    const add = (timer: NewTimerForm) => perform('new', () => timers.create(timer, form.addOnce));
    if (await form.save(add)) closeForm();
  }

  function closeForm(): void {
    setIsFormOpen(false);
    focusSoon(() => newButton.current);
  }

  return (
    <div ref={box} className="timers-box" tabIndex={-1}>
      <header>
        <b>{t(texts.title)}</b>
        <IconButton icon="close" size="sm" label={t(texts.close)} onClick={onClose} />
      </header>
      <p className="timers-hint">{t(texts.stopHint)}</p>

      {!data && loading && (
        <p className="timers-note">
          <Spinner size={12} />
          {t(texts.loading)}
        </p>
      )}
      {error !== undefined && !loading && (
        <p className="timers-note is-bad" role="alert">
          {t(texts.loadFailed)}
          <button type="button" onClick={() => void reload()}>
            {t(texts.retry)}
          </button>
        </p>
      )}
      {data?.length === 0 && error === undefined && <p className="timers-note">{t(texts.empty)}</p>}
      {data && data.length > 0 && (
        <ul aria-label={t(texts.title)}>
          {data.map((task) => (
            <SessionTimerItem
              key={task.task_id}
              task={task}
              isWorking={typeof busy === 'object' && busy.taskId === task.task_id}
              isBusy={isBusy}
              onAct={(name) => void act(name, task)}
            />
          ))}
        </ul>
      )}
      <footer className={showsForm ? undefined : 'is-fixed'}>
        <Status className={classNames('timers-result', result?.ok === false && 'is-bad')}>
          {result?.text}
        </Status>
        {showsForm ? (
          <SessionTimerForm
            form={form}
            onSave={() => void create()}
            onCancel={() => {
              form.discard();
              closeForm();
            }}
          />
        ) : (
          <Button
            ref={newButton}
            variant="ghost"
            {...disabledClickProps<HTMLButtonElement>(isBusy, () => setIsFormOpen(true))}
          >
            <Icon name="plus" size={14} />
            {t(texts.create)}
          </Button>
        )}
      </footer>
    </div>
  );
}
