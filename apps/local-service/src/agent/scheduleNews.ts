/*
 * Turns what became of a scheduled task into a notification for the user behind the project's
 * workspace. The event picks the kind and the titles in both languages from a fixed table, and the
 * task's name begins the summary.
 */
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { notify, type News } from '../notifications.ts';
import type { ServiceState } from '../state.ts';

interface TaskNews extends Pick<News, 'kind' | 'title' | 'title_en'> {
  /** Follows the task's name. */
  after?: { zh: string; en: string };
}

const NEWS = {
  completed: {
    kind: 'schedule_completed',
    title: '定时任务完成',
    title_en: 'Scheduled task completed',
  },
  failed: { kind: 'schedule_failed', title: '定时任务失败', title_en: 'Scheduled task failed' },
  paused: {
    kind: 'schedule_paused',
    title: '定时任务已暂停',
    title_en: 'Schedule paused',
    after: { zh: ' 连续 3 次失败', en: ' failed three times in a row' },
  },
} satisfies Record<string, TaskNews>;

/** Tells the project's owner what became of a scheduled task. */
export function tellOfTask(
  { task_id, project_id, name }: ScheduleTask,
  event: keyof typeof NEWS,
  state: ServiceState,
): void {
  const { workspace_id = '' } = state.projects.get(project_id ?? '') ?? {};
  const user_id = state.workspaces.get(workspace_id)?.user_id;
  // With no owner to tell, the event is dropped without an error.
  if (!user_id) return;
  // `after` is split off so that it isn't spread into the notification. A paused task named Backup
  // gets the English summary "Backup failed three times in a row".
  const { after, ...titles }: TaskNews = NEWS[event];
  notify(state, {
    ...titles,
    user_id,
    workspace_id,
    project_id,
    ref: `schedule:${task_id}`,
    summary: name + (after?.zh ?? ''),
    summary_en: name + (after?.en ?? ''),
  });
}
