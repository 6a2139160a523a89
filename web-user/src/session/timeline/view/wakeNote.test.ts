import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { createWakeNote, type WakePlaces } from './wakeNote.ts';

const message = (turnId: string, fields = {}) =>
  ({ key: `u${turnId}`, kind: 'user', turnId, text: 'Go', ...fields }) as TimelineRow;
const waking = [
  message('local'),
  { key: 'env', kind: 'status', turnId: 'local', variant: 'env', text: 'harbor' } as TimelineRow,
];
const old = message('1', { seq: 4 });
const stored = message('5', { seq: 5, clientMsgId: 'c1' });
const sending = message('local-c1', { clientMsgId: 'c1' });
const keys = ({
  rows,
  pending,
}: {
  rows: readonly TimelineRow[];
  pending: readonly TimelineRow[];
}) => [rows, pending].map((list) => list.map(({ key }) => key).join(' '));

function placeAt() {
  let nowMs = 0;
  const place = createWakeNote(() => nowMs);
  return (places: WakePlaces, atMs: number) => {
    nowMs = atMs;
    return place(places);
  };
}

it('says behind the first message that it woke the environment, also once it is stored', () => {
  const place = placeAt();
  expect(keys(place({ rows: [old], pending: [], local: waking }, 0))).toEqual(['u1', '']);
  expect(keys(place({ rows: [old], pending: [], local: [] }, 1000))).toEqual(['u1', '']);
  expect(keys(place({ rows: [old], pending: [sending], local: [] }, 3999))).toEqual([
    'u1',
    'ulocal-c1 local-c1:status:wake-env',
  ]);

  const placed = place({ rows: [old, stored], pending: [], local: [] }, 60_000);
  expect(keys(placed)).toEqual(['u1 u5 5:status:wake-env', '']);
  expect(placed.rows[2]).toMatchObject({ variant: 'env', text: 'harbor', done: true });
  expect(place({ rows: [old, stored], pending: [], local: [] }, 70_000).rows[2]).toBe(
    placed.rows[2],
  );
});

it('says nothing when the message doesn’t come in time', () => {
  const place = placeAt();
  place({ rows: [old], pending: [], local: waking }, 0);
  place({ rows: [old], pending: [], local: [] }, 1000);
  const rows = [old, stored];
  expect(place({ rows, pending: [], local: [] }, 4001).rows).toBe(rows);
});
