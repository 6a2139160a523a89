import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { classNames } from '#kit/ui/index.ts';
import type { StreamSlot } from '../stream/streamSlots.ts';
import { isProcessRow } from './runProcess.ts';

const OUTSIDE_RUNS: readonly TimelineRow['kind'][] = ['user', 'turnGap', 'superseded', 'divider'];

export type RowClassifier = (row: TimelineRow | StreamSlot) => string | undefined;

/** Says by classes what a row is to its run: one of its steps, words between them, or the answer. */
export function rowClassOf(rows: readonly TimelineRow[]): RowClassifier {
  const headsByTurn = new Map<string, RunHeadRow[]>();
  for (const row of rows) {
    if (row.kind !== 'runHead') continue;
    const heads = headsByTurn.get(row.turnId);
    if (heads) heads.push(row);
    else headsByTurn.set(row.turnId, [row]);
  }

  return (row) => {
    if (!('turnId' in row)) return row.kind === 'answerChunk' ? 'tl-sum' : undefined;

    const heads = headsByTurn.get(row.turnId) ?? [];
    const inRun = heads.length > 0 && !OUTSIDE_RUNS.includes(row.kind) && 'tl-inrun';
    const isAnswer = (row.kind === 'answerChunk' || row.kind === 'media') && !row.parent;
    if (!isAnswer) return classNames(inRun);
    const isStep = heads.some((head) => isProcessRow(head, row));
    return classNames(isStep ? 'tl-narr' : 'tl-sum', inRun);
  };
}
