import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { maxSeqOf, rowIndexAtSeq } from './seqIndex.ts';

const rowsWith = (...seqs: (number | undefined)[]) => seqs.map((seq) => ({ seq }) as TimelineRow);

it.each([
  { seqs: [3, 5, 5, 9], seq: 5, index: 2, why: 'the last of equal ones' },
  { seqs: [3, 5, 9], seq: 8, index: 1, why: 'between two rows the earlier' },
  { seqs: [3, 5], seq: 2, index: undefined, why: 'older than all' },
  { seqs: [undefined, 3, undefined, 12, 7], seq: 10, index: 4, why: 'a step reported late' },
  { seqs: [], seq: 1, index: undefined, why: 'no rows' },
])('of $seqs, seq $seq is at $index: $why', ({ seqs, seq, index }) => {
  expect(rowIndexAtSeq(rowsWith(...seqs), seq)).toBe(index);
});

it('knows the newest seq, wherever it stands', () => {
  expect([maxSeqOf(rowsWith(3, 12, 7)), maxSeqOf([])]).toEqual([12, 0]);
});
