import { assembleRuns } from '@qd/core/domain/rows/runs.ts';
import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';

/**
 * Leaves out the steps of a finished turn whose beginning isn't loaded yet. They would fold away under
 * its head as soon as that comes, and with them what the user is reading.
 */
export function withoutCutSteps(rows: readonly TimelineRow[]): readonly TimelineRow[] {
  const [first] = rows;
  if (!first) return rows;
  const turnEnd = rows.findIndex(
    ({ turnId, kind }) => turnId !== first.turnId || kind === 'user' || kind === 'turnGap',
  );
  const cut = rows.slice(0, turnEnd === -1 ? undefined : turnEnd);
  const isOver = turnEnd !== -1 || cut.some(({ kind }) => kind === 'result');
  if (!isOver || cut.length === 0) return rows;

  const head: RunHeadRow = {
    key: 'cut',
    kind: 'runHead',
    turnId: first.turnId,
    runId: 'cut',
    end: 'done',
    approvals: [],
    process: [],
  };
  const [withSteps] = assembleRuns([head, ...cut]);
  const steps = new Set(withSteps?.kind === 'runHead' ? withSteps.process : []);
  return steps.size === 0 ? rows : rows.filter(({ key }) => !steps.has(key));
}
