import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it } from 'vitest';
import { createSchedulesLoader } from './loadSchedules.ts';
import { findRunError } from './runErrors.ts';

/** Answers each list with so many tasks, in pages. */
function fakeLists(counts: Record<string, number>) {
  const asked: string[] = [];
  let open = 0;
  let mostOpen = 0;
  async function call(_operation: string, params: any): Promise<any> {
    const { project_id = 'timers', cursor = '0', limit } = params;
    asked.push(project_id);
    open += 1;
    mostOpen = Math.max(mostOpen, open);
    await settlePromises();
    open -= 1;
    const start = Number(cursor);
    const count = counts[project_id] ?? 0;
    const items = Array.from({ length: Math.min(limit, count - start) }, (_, index) => ({
      task_id: `${project_id}-${start + index}`,
    }));
    const page = start + limit < count ? { next_cursor: String(start + limit) } : {};
    return { items, page };
  }
  return { call, asked, mostOpen: () => mostOpen };
}

it('reads all pages, a few lists at a time, and keeps what hasn’t changed', async () => {
  const { call, asked, mostOpen } = fakeLists({ p0: 450 });
  const load = createSchedulesLoader(call as never);
  const projects = Array.from({ length: 20 }, (_, index) => `p${index}`);
  const tasks = await load(projects);
  expect([tasks.length, asked.length, mostOpen()]).toEqual([450, 23, 6]);
  expect(await load(projects)).toBe(tasks);
});

it('leaves out what waits in a chat for the user’s word', async () => {
  const draft = { task_id: 'draft', status: 'pending_confirm', enabled: false };
  const call = async () => ({ items: [draft, { task_id: 'made', status: 'active' }] });
  const tasks = await createSchedulesLoader(call as never)(['p1']);
  expect(tasks.map(({ task_id }) => task_id)).toEqual(['made']);
});

it('stops when the service leads in a circle', async () => {
  const answer = { items: [] as ScheduleTask[], page: { next_cursor: 'a' } };
  const load = createSchedulesLoader((async () => answer) as never);
  await expect(load(['p1'])).rejects.toThrow('任务分页未能继续，请刷新重试');
});

it('reads on until the turn of a run has ended', async () => {
  const event = (seq: number, type: string, payload = {}) => ({ seq, type, payload });
  const log = [
    ...Array.from({ length: 250 }, (_, index) => event(index + 1, 'tool')),
    event(251, 'error', { message: 'boom' }),
    event(252, 'status', { status: 'turn_completed' }),
  ];
  const call = async (_operation: string, { since_seq, limit }: any) => ({
    messages: log.filter(({ seq }) => seq > since_seq).slice(0, limit),
  });
  expect(await findRunError(call as never, 's1')).toBe('boom');
});
