import { createEventsStore, insertEvents } from '@qd/core/stores/events.ts';
import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { createForkPointsSelector, forkPoints, lastForkPoint } from './forkPoints.ts';

const start = (seq: number, turn: number) =>
  fakeEvent(seq, 'status', { status: 'turn_started', turn });
const end = (seq: number, turn: number, status = 'turn_completed') =>
  fakeEvent(seq, 'status', { status, turn });
const reply = (seq: number, fields = {}) =>
  fakeEvent(seq, 'message', { role: 'assistant', ...fields });

it('forks a turn from its last reply, once the turn is complete', () => {
  const events = [
    ...[start(1, 1), reply(2), reply(3), reply(4, { parent_tool_use_id: 'task' }), end(5, 1)],
    ...[start(6, 2), reply(7, { turn: 2 }), end(8, 2, 'turn_stopped')],
    ...[start(9, 3), end(10, 3)],
    ...[start(11, 4), reply(12), end(13, 4)],
    ...[start(14, 5), reply(15)],
  ];
  expect([...forkPoints(events)]).toEqual([
    [1, 3],
    [4, 12],
  ]);
  expect(lastForkPoint(forkPoints(events))).toBe(12);

  const superseded = { from_seq: 11, new_seq: 16, count: 1 };
  const edited = fakeEvent(17, 'status', { status: 'messages_superseded', superseded });
  expect(lastForkPoint(forkPoints([...events, edited]))).toBe(3);
});

it('gives another map only when the points may have changed', () => {
  const store = createEventsStore();
  const select = createForkPointsSelector('s1');
  const add = (...events: ReturnType<typeof fakeEvent>[]) => {
    insertEvents(store, 's1', events);
    return select(store.getState());
  };
  const first = add(start(11, 2), reply(12), end(13, 2));
  expect([add(start(14, 3), reply(15)) === first, [...first]]).toEqual([true, [[2, 12]]]);
  expect([...add(start(1, 1), reply(2), end(3, 1))]).toEqual([
    [1, 2],
    [2, 12],
  ]);
  expect(lastForkPoint(add(end(16, 3)))).toBe(15);
});
