import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { isSessionScopedTimer } from '@qd/core/domain/timers/sessionTimers.ts';
import { compareTexts } from '@qd/core/text.ts';

export interface ScheduleGroups {
  upcoming: ScheduleTask[];
  paused: ScheduleTask[];
  ended: ScheduleTask[];
}

/** A one-time task whose time has passed. */
export function isEndedTask({ enabled, cron, run_once_at }: ScheduleTask, nowMs = serviceNow()) {
  return !enabled && !cron && Date.parse(run_once_at ?? '') <= nowMs;
}

/** What runs next stands first, and what ended last. */
export function groupScheduleTasks(
  tasks: readonly ScheduleTask[],
  nowMs = serviceNow(),
): ScheduleGroups {
  const off = tasks.filter(({ enabled }) => !enabled);
  return {
    upcoming: byNextRun(tasks.filter(({ enabled }) => enabled)),
    paused: byNextRun(off.filter((task) => !isEndedTask(task, nowMs))),
    ended: off
      .filter((task) => isEndedTask(task, nowMs))
      .toSorted(
        (a, b) =>
          compareTexts(b.run_once_at, a.run_once_at) || compareTexts(b.created_at, a.created_at),
      ),
  };
}

/** Each task once, in the place of its first copy and as its last one says. */
export function mergeScheduleLists(
  projectLists: readonly (readonly ScheduleTask[])[],
  timers: readonly ScheduleTask[],
): ScheduleTask[] {
  const all = [...projectLists.flat(), ...timers.filter(isSessionScopedTimer)];
  return [...new Map(all.map((task) => [task.task_id, task])).values()];
}

function byNextRun(tasks: readonly ScheduleTask[]): ScheduleTask[] {
  return tasks.toSorted(
    (a, b) =>
      compareTexts(a.next_run_at, b.next_run_at) || compareTexts(a.created_at, b.created_at),
  );
}
