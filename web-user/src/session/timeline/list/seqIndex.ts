import type { TimelineRow } from '@qd/core/timeline/rows.ts';

/** The seqs of a list of rows in ascending order, and at which index each row stands. */
interface SeqIndex {
  seqs: readonly number[];
  indexes: readonly number[];
}

const indexByRows = new WeakMap<readonly TimelineRow[], SeqIndex>();

/** The last row, in seq order, that is not newer than the seq. */
export function rowIndexAtSeq(rows: readonly TimelineRow[], seq: number): number | undefined {
  const { seqs, indexes } = seqIndexOf(rows);
  let low = 0;
  let high = seqs.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((seqs[middle] ?? 0) <= seq) low = middle + 1;
    else high = middle;
  }
  return indexes[low - 1];
}

/** 0 for a session without any. */
export function maxSeqOf(rows: readonly TimelineRow[]): number {
  return seqIndexOf(rows).seqs.at(-1) ?? 0;
}

function seqIndexOf(rows: readonly TimelineRow[]): SeqIndex {
  const known = indexByRows.get(rows);
  if (known) return known;

  const places = rows.flatMap(({ seq }, index) => (seq === undefined ? [] : [{ seq, index }]));
  // Steps that the service reported late stand before newer rows. The sort keeps equal seqs as they
  // are, and is fast where nothing is out of order.
  places.sort((a, b) => a.seq - b.seq);
  const seqIndex = {
    seqs: places.map(({ seq }) => seq),
    indexes: places.map(({ index }) => index),
  };
  indexByRows.set(rows, seqIndex);
  return seqIndex;
}
