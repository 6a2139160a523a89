import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { answerTextBefore } from '../results/answerTextBefore.ts';
import type { AnswerContextValue, AnswerEnv } from '../rows/rowContexts.ts';
import { isFinishedEdit } from '../tools/index.ts';

/** What the results of turns need: the answers above them, and what the page lends. */
export function useAnswers(
  rows: readonly TimelineRow[],
  /** The beginning of the first turn isn't loaded yet. */
  isCut: boolean,
  env: AnswerEnv,
): AnswerContextValue {
  return useMemo(() => {
    // Those who ask are in the page, and that is mostly at the end.
    const indexOf = (rowKey: string) => rows.findLastIndex(({ key }) => key === rowKey);
    return {
      env,
      // Only a result asks, so the search ends soon.
      get lastResult() {
        const last = rows.findLast((row) => row.kind === 'result' || hasEdited(row));
        return last?.kind === 'result' ? last.key : undefined;
      },
      get isInNextTurn() {
        return rows.findLast(({ kind }) => kind === 'result')?.turnId !== rows.at(-1)?.turnId;
      },
      summaryOf: (rowKey) => answerTextBefore(rows, rowKey, indexOf(rowKey)),
      standalone: (rowKey) => hasNoRun(rows, isCut, indexOf(rowKey)),
    };
  }, [rows, isCut, env]);
}

function hasEdited(row: TimelineRow): boolean {
  return row.kind === 'actionGroup' && row.tools.some(isFinishedEdit);
}

/** Whether a row stands in a turn without a run above it. */
function hasNoRun(rows: readonly TimelineRow[], isCut: boolean, index: number): boolean {
  const row = rows[index];
  if (!row) return false;
  let at = index - 1;
  for (; rows[at]?.turnId === row.turnId; at -= 1) {
    if (rows[at]?.kind === 'runHead') return false;
  }
  return at !== -1 || !isCut;
}
