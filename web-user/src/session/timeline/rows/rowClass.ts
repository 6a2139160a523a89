import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { classNames } from '#kit/ui/index.ts';
import type { StreamSlot } from '../stream/streamSlots.ts';
import { isProcessRow } from './runProcess.ts';

const OUTSIDE_RUNS: readonly TimelineRow['kind'][] = ['user', 'turnGap', 'superseded', 'divider'];

export type RowClassifier = (row: TimelineRow | StreamSlot) => string | undefined;

/**
 * Says by classes what a row is to its run: one of its steps, words between them, or the answer. The
 * heads are those of all runs, in order.
 */
export function rowClassOf(heads: readonly RunHeadRow[]): RowClassifier {
  return (row) => {
    if (!('turnId' in row)) return row.kind === 'answerChunk' ? 'tl-sum' : undefined;

    const own = headsOfTurn(heads, row.turnId);
    const inRun = own.length > 0 && !OUTSIDE_RUNS.includes(row.kind) && 'tl-inrun';
    const isAnswer = (row.kind === 'answerChunk' || row.kind === 'media') && !row.parent;
    if (!isAnswer) return classNames(inRun);
    const isStep = own.some((head) => isProcessRow(head, row));
    return classNames(isStep ? 'tl-narr' : 'tl-sum', inRun);
  };
}

/** Most rows that ask are at the end, so they are looked for from there. */
function headsOfTurn(heads: readonly RunHeadRow[], turnId: string): readonly RunHeadRow[] {
  const last = heads.findLastIndex((head) => head.turnId === turnId);
  if (last === -1) return [];
  const before = heads.findLastIndex((head, at) => at < last && head.turnId !== turnId);
  return heads.slice(before + 1, last + 1);
}
