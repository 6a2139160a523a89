import type { ListSchedulesRequest, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { reuseRecords } from '#app/shell/index.ts';
import { schedulePages } from '../schedulePages.ts';
import { mergeScheduleLists } from '../taskLists.ts';

/** Somebody with a hundred projects keeps a hundred lists. */
const MAX_REQUESTS = 6;

/** Loads the tasks of projects and the timers of sessions. What hasn't changed stays the same object. */
export function createSchedulesLoader(call: ApiClient['call']) {
  let held: readonly ScheduleTask[] = [];

  return async (projectIds: readonly string[]): Promise<readonly ScheduleTask[]> => {
    const filters = [
      { scope: 'session' },
      ...projectIds.map((project_id) => ({ project_id })),
    ] as const;
    const [timers = [], ...lists] = await eachOf(filters, MAX_REQUESTS, (filter) =>
      loadPages(call, filter),
    );
    held = reuseRecords(held, mergeScheduleLists(lists, timers), ({ task_id }) => task_id);
    return held;
  };
}

async function loadPages(
  call: ApiClient['call'],
  filter: ListSchedulesRequest,
): Promise<ScheduleTask[]> {
  const tasks: ScheduleTask[] = [];
  for await (const items of schedulePages(call, filter)) tasks.push(...items.filter(isMade));
  return tasks;
}

/** What an agent has proposed is no task yet, nor a paused one. Its chat asks the user about it. */
function isMade({ status }: ScheduleTask): boolean {
  return status !== 'pending_confirm';
}

/** Does the work for each item, at most `limit` at a time. */
async function eachOf<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const rest = items.entries();
  async function workOn(): Promise<void> {
    for (const [index, item] of rest) results[index] = await work(item);
  }
  await Promise.all(Array.from({ length: limit }, workOn));
  return results;
}
