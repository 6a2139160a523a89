import type { ScheduleRun, ScheduleTask } from '@qd/contracts/schedule.ts';
import { isSessionScopedTimer } from '@qd/core/domain/timers/sessionTimers.ts';
import { memo, type ReactNode, type RefObject } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { Button, Icon } from '#kit/ui/index.ts';
import { isRunActive, pickLatestRun } from '../runs.ts';
import { describeSchedule, formatRunTime } from '../scheduleTimes.ts';
import { scheduleTexts as texts } from '../scheduleTexts.ts';
import { groupScheduleTasks, isEndedTask } from '../taskLists.ts';
import { isExpiredTimer, timerStopsText } from '../timerTexts.ts';
import { BoundSessionLink } from './SessionLinks.tsx';
import { hasFailedOften } from './taskState.ts';

export interface ScheduleListProps extends ScheduleGroupsProps {
  canCreate: boolean;
  onCreate: () => void;
  /** What went wrong while loading. */
  notice: ReactNode;
  ref: RefObject<HTMLElement | null>;
}

export function ScheduleList({ canCreate, onCreate, notice, ref, ...groups }: ScheduleListProps) {
  const t = useT();
  return (
    <aside ref={ref} className="sched-list" aria-label={t(texts.list)} tabIndex={-1}>
      <header>
        <h1>{t(texts.title)}</h1>
        <Button size="sm" disabled={!canCreate} onClick={() => onCreate()}>
          <Icon name="plus" size={14} />
          {t(texts.newTask)}
        </Button>
      </header>
      {notice}
      <ScheduleGroups {...groups} />
    </aside>
  );
}

interface ScheduleGroupsProps {
  tasks: readonly ScheduleTask[];
  /** The newest runs that were looked at, by task. */
  reported: Readonly<Record<string, ScheduleRun>>;
  selectedId: string | undefined;
  /** Changes when times have to be told anew. */
  minute: number;
  /** The selected task again takes the selection back. */
  onSelect: (taskId: string) => void;
}

/** There may be hundreds of tasks, and the page around them changes all the time. */
const ScheduleGroups = memo(function ScheduleGroups(props: ScheduleGroupsProps) {
  const { tasks, reported, selectedId, minute, onSelect } = props;
  const t = useT();
  const { upcoming, paused, ended } = groupScheduleTasks(tasks);
  const groups = [
    { key: 'upcoming', label: texts.upcoming, tasks: upcoming },
    { key: 'paused', label: commonWords.paused, tasks: paused },
    { key: 'ended', label: texts.ended, tasks: ended },
  ];
  return groups.map(
    (group) =>
      group.tasks.length > 0 && (
        <section key={group.key}>
          <h2>{t(group.label)}</h2>
          {group.tasks.map((task) => (
            <ScheduleItem
              key={task.task_id}
              task={task}
              isRunning={isRunActive(pickLatestRun(task.last_run, reported[task.task_id]))}
              isSelected={task.task_id === selectedId}
              minute={minute}
              onSelect={onSelect}
            />
          ))}
        </section>
      ),
  );
});

interface ScheduleItemProps extends Pick<ScheduleGroupsProps, 'minute' | 'onSelect'> {
  task: ScheduleTask;
  isRunning: boolean;
  isSelected: boolean;
}

/** A refresh changes few of them. */
const ScheduleItem = memo(function ScheduleItem(props: ScheduleItemProps) {
  const { task, isRunning, isSelected, onSelect } = props;
  // Its own words are in the language of their moment.
  useLang();
  const stops = timerStopsText(task);
  return (
    <button
      type="button"
      className="sched-item"
      aria-pressed={isSelected}
      onClick={() => onSelect(task.task_id)}
    >
      <b className="cut">{task.name}</b>
      <small>
        <ItemState task={task} isRunning={isRunning} />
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

function ItemState({ task, isRunning }: Pick<ScheduleItemProps, 'task' | 'isRunning'>) {
  const t = useT();
  const { enabled, timezone, next_run_at } = task;
  if (isRunning) return <span className="is-running">{t(texts.runRunning)}</span>;
  if (isEndedTask(task)) return t(texts.ended);

  const plan = describeSchedule(task);
  if (enabled) return `${formatRunTime(next_run_at, timezone)} · ${plan}`;
  if (isExpiredTimer(task)) return `${t(texts.stateExpired)} · ${plan}`;
  if (!hasFailedOften(task)) return `${t(commonWords.paused)} · ${plan}`;
  return (
    <>
      <span className="is-bad">{t(texts.pausedAfterFailures)}</span> · {plan}
    </>
  );
}
