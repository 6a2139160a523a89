import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { isSessionScopedTimer } from '@qd/core/domain/sessionTimers.ts';
import { memo, useMemo, type ReactNode, type RefObject } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon } from '#kit/ui/index.ts';
import { isRunActive, pickLatestRun } from '../runs.ts';
import { describeSchedule, formatRunTime } from '../scheduleTimes.ts';
import { SCHEDULE_TEXTS as texts } from '../scheduleTexts.ts';
import { groupScheduleTasks, isEndedTask } from '../taskLists.ts';
import { isExpiredTimer, timerStopsText } from '../timerTexts.ts';
import { BoundSessionLink } from './SessionLinks.tsx';
import { hasFailedOften } from './taskState.ts';

export interface ScheduleListProps {
  tasks: readonly ScheduleTask[];
  /** The newest runs that were looked at, by task. */
  reported: Readonly<Record<string, ScheduleRun>>;
  selectedId: string | undefined;
  nowMs: number;
  canCreate: boolean;
  onCreate: () => void;
  /** The selected task again takes the selection back. */
  onSelect: (taskId: string) => void;
  /** What went wrong while loading. */
  notice: ReactNode;
  ref: RefObject<HTMLElement | null>;
}

export function ScheduleList(props: ScheduleListProps) {
  const { tasks, reported, selectedId, nowMs, canCreate, onCreate, onSelect, notice, ref } = props;
  const t = useT();
  const { upcoming, paused, ended } = useMemo(
    () => groupScheduleTasks(tasks, nowMs),
    [tasks, nowMs],
  );
  const groups = [
    { key: 'upcoming', label: texts.upcoming, tasks: upcoming },
    { key: 'paused', label: commonWords.paused, tasks: paused },
    { key: 'ended', label: texts.ended, tasks: ended },
  ];
  return (
    <aside ref={ref} className="sched-list" aria-label={t(texts.list)} tabIndex={-1}>
      <header>
        <h2>{t(texts.title)}</h2>
        <Button size="sm" disabled={!canCreate} onClick={() => onCreate()}>
          <Icon name="plus" size={14} />
          {t(texts.newTask)}
        </Button>
      </header>
      {notice}
      {groups.map(
        (group) =>
          group.tasks.length > 0 && (
            <section key={group.key}>
              <h3>{t(group.label)}</h3>
              {group.tasks.map((task) => (
                <ScheduleItem
                  key={task.task_id}
                  task={task}
                  isRunning={isRunActive(pickLatestRun(task.last_run, reported[task.task_id]))}
                  isSelected={task.task_id === selectedId}
                  nowMs={nowMs}
                  onSelect={onSelect}
                />
              ))}
            </section>
          ),
      )}
    </aside>
  );
}

interface ScheduleItemProps extends Pick<ScheduleListProps, 'nowMs' | 'onSelect'> {
  task: ScheduleTask;
  isRunning: boolean;
  isSelected: boolean;
}

/** There may be hundreds of them, and a refresh changes few. */
const ScheduleItem = memo(function ScheduleItem(props: ScheduleItemProps) {
  const { task, isRunning, isSelected, nowMs, onSelect } = props;
  const stops = timerStopsText(task, nowMs);
  return (
    <button
      type="button"
      className="sched-item"
      aria-pressed={isSelected}
      onClick={() => onSelect(task.task_id)}
    >
      <b className="cut">{task.name}</b>
      <small>
        <ItemState task={task} isRunning={isRunning} nowMs={nowMs} />
      </small>
      {isSessionScopedTimer(task) && (
        <small>
          <BoundSessionLink sessionId={task.source_session_id} />
          {stops && ` · ${stops}`}
        </small>
      )}
    </button>
  );
});

function ItemState({ task, isRunning, nowMs }: Omit<ScheduleItemProps, 'isSelected' | 'onSelect'>) {
  const t = useT();
  const { enabled, cron, run_once_at, timezone, next_run_at } = task;
  if (isRunning) return <span className="is-running">{t(texts.runRunning)}</span>;
  if (isEndedTask(task, nowMs)) return t(texts.ended);

  const plan = describeSchedule(cron, run_once_at, timezone, nowMs);
  if (enabled) return `${formatRunTime(next_run_at, timezone, nowMs)} · ${plan}`;
  if (isExpiredTimer(task, nowMs)) return `${t(texts.stateExpired)} · ${plan}`;
  if (!hasFailedOften(task)) return `${t(commonWords.paused)} · ${plan}`;
  return (
    <>
      <span className="is-bad">{t(texts.pausedAfterFailures)}</span> · {plan}
    </>
  );
}
