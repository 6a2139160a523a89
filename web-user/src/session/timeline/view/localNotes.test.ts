import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { createLocalNotes } from './localNotes.ts';

const row = (turnId: string, seq?: number) => ({ key: `r${turnId}`, turnId, seq }) as TimelineRow;
const note = (id: string, afterSeq: number) => ({
  id,
  afterSeq,
  msg: { zh: '已允许', en: 'Allowed' },
});

it('puts each note behind what it follows', () => {
  const place = createLocalNotes();
  const rows = [row('3', 3), row('4'), row('5', 5)];
  const notes = [note('a', 4), note('end', 99), note('first', 1), note('b', 4)];
  const placed = place(rows, notes);
  expect(placed.map(({ key, turnId }) => `${key}@${turnId}`)).toEqual([
    'local-note:first@3',
    'r3@3',
    'local-note:a@3',
    'local-note:b@3',
    'r4@4',
    'r5@5',
    'local-note:end@5',
  ]);
  expect(place(rows, notes)[2]).toBe(placed[2]);
  expect(place([], [note('alone', 1)])).toMatchObject([{ turnId: '', text: '已允许' }]);
  expect(place(rows, [])).toBe(rows);
});
