import type { Session } from '@qd/contracts/session.ts';
import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { ActivityFilters } from './activityFilters.ts';
import { createActivityList } from './activityList.ts';

interface Asked {
  state?: string;
  page: { cursor?: string };
}

const all: ActivityFilters = { hours: Infinity, states: [], project: 'all', query: '' };
const active: ActivityFilters = { ...all, states: ['queued', 'running', 'remote'] };

const chat = (id: string, hour: number, fields: Partial<Session> = {}) =>
  fakeSession({ session_id: id, last_activity_at: `2026-01-01T0${hour}:00:00Z`, ...fields });

function start(answer: (asked: Asked) => unknown) {
  const call = vi.fn(async (_operation: string, asked: Asked) => answer(asked));
  const list = createActivityList(call as unknown as Parameters<typeof createActivityList>[0]);
  const ids = () => list.getState().sessions.map(({ session_id }) => session_id);
  const asked = () => call.mock.calls.splice(0).map(([, body]) => body);
  return { ...list, ids, asked };
}

beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-01-08T00:00:00Z') }));

it('asks for each state, and then only for those that go on', async () => {
  const { loadActivityPage, ids, asked, getState } = start(({ state, page }) => {
    if (page.cursor) return { sessions: [chat('r2', 1), chat('q', 5)] };
    if (state === 'running') return { sessions: [chat('r1', 3)], page: { next_cursor: 'c1' } };
    return state === 'queued' ? { sessions: [chat('q', 4)], page: { next_cursor: '' } } : {};
  });
  const filters = { ...active, hours: 24, project: 'p1', query: 'tea' };
  const rest = { project_id: 'p1', q: 'tea', updated_after: '2026-01-07T00:00:00.000Z' };
  await loadActivityPage(filters, true);
  expect(ids()).toEqual(['q', 'r1']);
  expect(asked()).toEqual(active.states.map((state) => ({ ...rest, state, page: { limit: 30 } })));

  await loadActivityPage(filters, false);
  expect(ids()).toEqual(['q', 'r1', 'r2']);
  expect(asked()).toEqual([{ ...rest, state: 'running', page: { limit: 30, cursor: 'c1' } }]);
  expect(getState()).toMatchObject({ cursors: new Map(), isLoading: false });
});

it('keeps the next pages of somebody who comes back, and goes on behind them', async () => {
  const pages = [['a', 'c1'], ['b', 'c2'], ['new'], ['c']] as const;
  let loads = 0;
  const { loadActivityPage, ids, asked } = start(() => {
    const [id, next_cursor] = pages[loads++]!;
    return { sessions: [chat(id, 9 - loads)], page: { next_cursor } };
  });
  await loadActivityPage(all, true);
  await loadActivityPage(all, false);
  await loadActivityPage({ ...all }, true);
  expect(ids()).toEqual(['a', 'b', 'new']);
  await loadActivityPage(all, false);
  expect(asked().at(-1)).toEqual({ page: { limit: 30, cursor: 'c2' } });
});

it('shows what was asked for last, whichever answer comes last', async () => {
  const slow = Promise.withResolvers<object>();
  const { loadActivityPage, ids, getState } = start(({ state }) =>
    state ? { sessions: [chat('new', 1)] } : slow.promise,
  );
  const first = loadActivityPage(all, true);
  await loadActivityPage({ ...all, states: ['idle'] }, true);
  slow.resolve({ sessions: [chat('old', 1)] });
  await first;
  expect([ids(), getState().isLoading]).toEqual([['new'], false]);
});

it('keeps the list when a load fails, and begins anew where the next page is unknown', async () => {
  let fault: Error | undefined;
  const { loadActivityPage, ids, getState } = start(({ page }) => {
    if (fault && (page.cursor || !(fault instanceof ApiError))) throw fault;
    return { sessions: [chat(fault ? 'b' : 'a', 1)], page: { next_cursor: 'c1' } };
  });
  await loadActivityPage(all, true);
  fault = new Error('No connection');
  await loadActivityPage(all, true);
  expect([ids(), getState().error, getState().isLoading]).toEqual([['a'], fault, false]);

  fault = new ApiError('INVALID_ARGUMENT', 'Unknown cursor', 400);
  await loadActivityPage(all, false);
  expect([ids(), getState().error, getState().isLoading]).toEqual([['b'], undefined, false]);
});

it('shows nothing of other filters when those chosen can’t be asked for, and asks again', async () => {
  let fault: Error | undefined;
  const { loadActivityPage, ids, getState } = start(({ state }) => {
    if (fault) throw fault;
    return { sessions: [chat(state ?? 'any', 1)] };
  });
  await loadActivityPage(all, true);
  fault = new NetworkError();
  const failing = loadActivityPage({ ...all, states: ['waiting'] }, true);
  expect([ids(), getState().isOld]).toEqual([['any'], true]);
  await failing;
  expect([ids(), getState().isOld, getState().error]).toEqual([[], false, fault]);
  fault = undefined;
  await vi.advanceTimersByTimeAsync(1000);
  expect([ids(), getState().error]).toEqual([['waiting'], undefined]);
});

it('goes on from the first page of filters that couldn’t be asked for when they were chosen', async () => {
  let fault: Error | undefined;
  const { loadActivityPage, ids, asked } = start(({ state }) => {
    if (fault) throw fault;
    return { sessions: [chat(state ?? 'any', 1)], page: { next_cursor: 'c1' } };
  });
  const waiting: ActivityFilters = { ...all, states: ['waiting'] };
  await loadActivityPage(all, true);
  fault = new Error('No connection');
  await loadActivityPage(waiting, true);
  fault = undefined;
  asked();
  await loadActivityPage(waiting, false);
  expect(asked()).toEqual([{ state: 'waiting', page: { limit: 30 } }]);
  expect(ids()).toEqual(['waiting']);
});
