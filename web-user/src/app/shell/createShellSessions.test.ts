import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { createShellSessions } from './createShellSessions.ts';
import type { ShellSessions } from './sessionLists.ts';

interface Filter {
  workspace_id?: string;
  project_id?: string;
  standalone?: boolean;
  per_project_limit?: number;
  updated_after?: string;
}

const time = (minute: number) => `2026-01-01T00:${String(minute).padStart(2, '0')}:00.000Z`;
const sessionsOf = (project_id: string, count: number): Session[] =>
  Array.from({ length: count }, (_, index) =>
    fakeSession({ session_id: `${project_id}-${index}`, project_id, updated_at: time(9) }),
  );
const ids = (lists: ShellSessions) =>
  Object.fromEntries(
    Object.entries(lists).map(([key, list]) => [key, list.map(({ session_id }) => session_id)]),
  );

/** A store whose service answers as the test says, and what that was asked. */
function openStore(answer: (filter: Filter) => Session[] | Promise<Session[]>) {
  const asked: string[] = [];
  const call = async (_operation: string, { workspace_id: _id, ...filter }: Filter) => {
    asked.push(Object.keys(filter).join());
    return { sessions: await answer(filter) };
  };
  const store = createShellSessions(call as unknown as ApiClient['call'], 'w1');
  return { ...store, asked, lists: () => ids(store.getState().lists) };
}

it('needs one call for a small account, and a second one for a large one', async () => {
  const small = openStore(() => sessionsOf('p1', 150));
  small.setProjects(['p1', 'p2']);
  await small.reload();
  expect(small.asked).toEqual(['page']);
  expect(small.lists()).toMatchObject({ '': [], p2: [] });

  const large = openStore(({ per_project_limit }) =>
    per_project_limit ? [...sessionsOf('p1', 20), ...sessionsOf('p2', 1)] : sessionsOf('p1', 200),
  );
  large.setProjects(['p1', 'p2']);
  await large.reload();
  expect(large.asked).toEqual(['page', 'per_project_limit']);
  expect(large.lists()).toMatchObject({ p2: ['p2-0'] });
  expect(large.lists().p1).toHaveLength(200);
});

it('keeps the lists that can’t be loaded, and loads them again for a new project', async () => {
  let isDown = false;
  const store = openStore(({ project_id, standalone }) => {
    if (!project_id && !standalone && isDown) throw new ApiError('INTERNAL', '', 500);
    if (project_id === 'p2' && isDown) throw new ApiError('INTERNAL', '', 500);
    if (isDown) return project_id ? sessionsOf(project_id, 2) : [];
    return [...sessionsOf('p1', 1), ...sessionsOf('p2', 1)];
  });
  store.setProjects(['p1', 'p2']);
  await store.reload();
  isDown = true;
  await store.reload();
  expect(store.lists()).toEqual({ '': [], p1: ['p1-0', 'p1-1'], p2: ['p2-0'] });

  store.setProjects(['p1', 'p2', 'p3']);
  await settlePromises();
  expect(store.lists()).toMatchObject({ p3: ['p3-0', 'p3-1'] });

  // The next occasion brings all of them, not only what has changed.
  isDown = false;
  await store.reloadChanged();
  expect(store.lists()).toEqual({ '': [], p1: ['p1-0'], p2: ['p2-0'], p3: [] });
});

it('loses nothing without a connection, and doesn’t call that loaded', async () => {
  let isOffline = true;
  const store = openStore(() => {
    if (isOffline) throw new NetworkError();
    return sessionsOf('p1', 1);
  });
  await store.reload();
  expect(store.getState()).toEqual({ lists: {}, isLoaded: false });
  isOffline = false;
  // The projects come, and with them another try.
  store.setProjects(['p1']);
  await settlePromises();
  const loaded = store.getState();
  expect(loaded).toMatchObject({ lists: { p1: [{ session_id: 'p1-0' }] }, isLoaded: true });

  isOffline = true;
  store.asked.length = 0;
  await store.reload();
  expect(store.asked).toEqual(['page']);
  expect(store.getState()).toBe(loaded);
});

it('puts what is reported while a load runs on top of its answer', async () => {
  const answer = Promise.withResolvers<Session[]>();
  const [old, gone] = sessionsOf('p1', 2) as [Session, Session];
  const store = openStore(() => answer.promise);
  const loading = store.reload();
  store.receive({ payload: { ...gone, state: 'archived' } });
  store.receive({ payload: { ...old, session_id: 'new', updated_at: time(10) } });
  answer.resolve([old, gone]);
  await loading;
  expect(store.lists()).toEqual({ '': [], p1: ['new', 'p1-0'] });
});

it('lets no slow load undo a newer one', async () => {
  const answers = [Promise.withResolvers<Session[]>(), Promise.withResolvers<Session[]>()] as const;
  let count = 0;
  const store = openStore(() => answers[count++]!.promise);
  const loads = [store.reload(), store.reload()];
  answers[1].resolve(sessionsOf('p1', 1));
  await loads[1];
  answers[0].resolve([]);
  await loads[0];
  expect(store.lists()).toMatchObject({ p1: ['p1-0'] });
});

it('follows reports: merged, moved, newest first, and gone when archived', async () => {
  const [a, b] = sessionsOf('p1', 2) as [Session, Session];
  const store = openStore(({ updated_after }) =>
    updated_after ? [fakeSession({ session_id: 'found', updated_at: time(11) })] : [a, b],
  );
  store.setProjects(['p1', 'p2']);
  await store.reload();
  const { lists } = store.getState();

  store.receive({ payload: { ...a } });
  expect(store.getState().lists, 'nothing new').toBe(lists);
  store.receive({ payload: { state: a.state }, session_id: a.session_id });
  expect(store.getState().lists, 'nothing new either').toBe(lists);
  store.receive({ payload: { state: 'running', updated_at: time(10) }, session_id: 'p1-1' });
  expect(store.getState().lists.p1).toEqual([{ ...b, state: 'running', updated_at: time(10) }, a]);
  expect(store.getState().lists.p1?.[1], 'the other row has nothing to draw').toBe(a);
  store.receive({ payload: { project_id: 'p2' }, session_id: a.session_id });
  expect(store.getState().lists.p2).toEqual([{ ...a, project_id: 'p2' }]);
  store.receive({ payload: { ...b, state: 'archived' } });
  expect(store.lists()).toEqual({ '': [], p1: [], p2: ['p1-0'] });

  // Nobody knows where this one belongs, so the service is asked.
  store.receive({ payload: { session_id: 'found', state: 'running' } });
  await settlePromises();
  expect(store.lists()).toEqual({ '': [], p1: ['found'], p2: ['p1-0'] });
});

it('asks from a little before the newest change, and for everything after a hundred', async () => {
  const filters: Filter[] = [];
  const store = openStore((filter) => {
    filters.push(filter);
    return sessionsOf('p1', filter.updated_after ? 100 : 1);
  });
  await store.reload();
  await store.reloadChanged();
  expect(filters.map(({ updated_after }) => updated_after)).toEqual([
    undefined,
    '2026-01-01T00:08:55.000Z',
    undefined,
  ]);
});
