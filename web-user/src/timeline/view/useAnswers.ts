import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { answerTextBefore } from '../results/answerTextBefore.ts';
import type { AnswerContextValue, AnswerEnv } from '../rows/rowContexts.ts';

/** What the results of turns need: the answers above them, and what the page lends. */
export function useAnswers(rows: readonly TimelineRow[], env: AnswerEnv): AnswerContextValue {
  return useMemo(() => {
    let indexByKey: ReadonlyMap<string, number> | undefined;
    const indexOf = (rowKey: string) => {
      indexByKey ??= new Map(rows.map(({ key }, index) => [key, index]));
      return indexByKey.get(rowKey) ?? -1;
    };
    return {
      env,
      lastResult: rows.findLast(({ kind }) => kind === 'result')?.key,
      summaryOf: (rowKey) => answerTextBefore(rows, rowKey, indexOf(rowKey)),
      standalone: (rowKey) => hasNoRun(rows, indexOf(rowKey)),
    };
  }, [rows, env]);
}

/** Whether a row stands in a turn without a run above it. */
function hasNoRun(rows: readonly TimelineRow[], index: number): boolean {
  const row = rows[index];
  if (!row) return false;
  for (let at = index - 1; rows[at]?.turnId === row.turnId; at -= 1) {
    if (rows[at]?.kind === 'runHead') return false;
  }
  return true;
}
