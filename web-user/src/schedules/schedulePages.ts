import type { ListSchedulesRequest, ScheduleTask } from '@qd/contracts/schedule.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { scheduleError } from './repeatRule.ts';
import { scheduleTexts as texts } from './scheduleTexts.ts';

const PAGE_SIZE = 200;

/** A list of tasks, page by page. */
export async function* schedulePages(
  call: ApiClient['call'],
  filter: ListSchedulesRequest,
): AsyncGenerator<ScheduleTask[]> {
  const cursors = new Set<string>();
  for (let cursor: string | undefined; ;) {
    const request = { ...filter, limit: PAGE_SIZE, ...(cursor && { cursor }) };
    const { items, page } = await call('schedule.ListSchedules', request);
    yield items;
    cursor = page?.next_cursor;
    if (!cursor) return;
    if (cursors.has(cursor)) throw scheduleError(texts.pageError);
    cursors.add(cursor);
  }
}
