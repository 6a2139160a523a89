import type { PlanEntry } from '@qd/core/domain/fold/timelineItem.ts';
import { selectDrawerLayout } from '@qd/core/stores/drawer.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { isSubagentEnded } from '@qd/core/timeline/subagents.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import type { DrawerHandle } from '#panel/session-drawer/index.ts';
import { useSubagentViews, type DecoratedSubagentView } from '../subagents/index.ts';
import {
  isTaskSummaryShown,
  useTaskSummaryState,
  type TaskSummaryState,
} from './taskSummaryState.ts';

/** What button and card have in common. */
export interface TaskSummary {
  state: TaskSummaryState;
  agents: readonly DecoratedSubagentView[];
  /** How many of them haven't ended. */
  running: number;
  plan: readonly PlanEntry[] | undefined;
  /** There is something to sum up. */
  isOffered: boolean;
  isShown: boolean;
}

export function useTaskSummary(
  sessionId: string,
  drawer: Pick<DrawerHandle, 'state'>,
): TaskSummary {
  const { stores } = useAppServices();
  const state = useTaskSummaryState(sessionId);
  const agents = useSubagentViews(sessionId);
  const plan = useStore(stores.rows, (rows) => latestPlan(selectRows(sessionId)(rows)));
  const { maximized = false } = useStore(stores.drawer, selectDrawerLayout);

  const isOffered = agents.length > 0 || plan !== undefined;
  return {
    state,
    agents,
    running: agents.filter(({ status }) => !isSubagentEnded(status)).length,
    plan,
    isOffered,
    isShown: isOffered && isTaskSummaryShown(state, maximized && drawer.state.open),
  };
}

/** The agent's own: subagents may have theirs. */
function latestPlan(rows: readonly TimelineRow[]): readonly PlanEntry[] | undefined {
  const row = rows.findLast(
    (candidate) => candidate.kind === 'plan' && !candidate.parent && candidate.items.length > 0,
  );
  return row?.kind === 'plan' ? row.items : undefined;
}
