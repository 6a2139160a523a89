import type { ListSchedulesRequest, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { nextCursor, readPages } from '@qd/core/api/pages.ts';
import { scheduleError } from './repeatRule.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';

const PAGE_SIZE = 200;

/** A list of tasks, page by page. */
export async function* schedulePages(
  call: ApiClient['call'],
  filter: ListSchedulesRequest,
): AsyncGenerator<ScheduleTask[]> {
  let isWhole = true;
  const load = (cursor?: string) =>
    call('schedule.ListSchedules', { ...filter, limit: PAGE_SIZE, cursor });
  for await (const answer of readPages(load)) {
    yield answer.items;
    isWhole = !nextCursor(answer);
  }
  // Whoever looks for a task that isn't among these would take it for deleted.
  if (!isWhole) throw scheduleError(texts.pageError);
}
