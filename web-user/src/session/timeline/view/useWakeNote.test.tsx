import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useWakeNote, type WakePlaces } from './useWakeNote.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const message = (turnId: string, fields = {}) =>
  ({ key: `u${turnId}`, kind: 'user', turnId, text: 'Go', ...fields }) as TimelineRow;
const waking = [
  { key: 'env', kind: 'status', turnId: 'local-c1', variant: 'env', text: 'harbor' } as TimelineRow,
];
const old = message('1', { seq: 4 });
const stored = message('5', { seq: 5, clientMsgId: 'c1' });
const sending = message('local-c1', { clientMsgId: 'c1' });
const START: WakePlaces = { rows: [old], pending: [sending], local: waking };

function show() {
  const { result, rerender } = renderHook(useWakeNote, { initialProps: START });
  return (places: Partial<WakePlaces>) => {
    rerender({ ...START, pending: [], local: [], ...places });
    const { rows, pending } = result.current;
    return { rows, keys: [rows, pending].map((list) => list.map(({ key }) => key).join(' ')) };
  };
}
const wait = (ms: number) =>
  act(() => {
    vi.advanceTimersByTime(ms);
  });

it('says behind the first message that it woke the environment, also once it is stored', () => {
  const place = show();
  expect(place({}).keys).toEqual(['u1', '']);
  wait(2999);
  expect(place({ pending: [sending] }).keys).toEqual(['u1', 'ulocal-c1 local-c1:status:wake-env']);

  wait(60_000);
  const placed = place({ rows: [old, stored] });
  expect(placed.keys).toEqual(['u1 u5 5:status:wake-env', '']);
  expect(placed.rows[2]).toMatchObject({ variant: 'env', text: 'harbor', done: true });
  expect(place({ rows: [old, stored, message('6')] }).rows[2]).toBe(placed.rows[2]);
});

it('says nothing when the message doesn’t come in time', () => {
  const place = show();
  place({});
  wait(3000);
  const rows = [old, stored];
  expect(place({ rows }).rows).toBe(rows);
});
