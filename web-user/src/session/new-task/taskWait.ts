import { isPlanRequiredNoSubscription } from '#account/plan-guide/index.ts';
import type { PendingTask } from '#app/tasks/index.ts';
import type { WorkspaceState } from '#app/workspace/index.ts';

export type TaskWait = 'plan' | 'server';

/** What has to be there before the task can go out. */
export function taskWait(
  { plan, ready }: Pick<WorkspaceState, 'plan' | 'ready'>,
  { status, runsHere, needsPlan, cause }: PendingTask,
): TaskWait | undefined {
  if (runsHere) return undefined;
  if (status === 'failed' && isPlanRequiredNoSubscription(cause)) return 'plan';
  if (status !== 'waiting') return undefined;
  if (plan.unpaid || (needsPlan && !plan.loaded)) return 'plan';
  // With a plan that can't run now, the service keeps the message until it can.
  return plan.gated || ready ? undefined : 'server';
}
