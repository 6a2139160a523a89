import type { Session } from '@qd/contracts/session.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { planGuideForSession } from '#account/plan-guide/index.ts';

/** The session stopped with its cloud server, which is on its way back. */
export function isWaitingForServer(
  { state, suspend_reason }: Pick<Session, 'state' | 'suspend_reason'>,
  env: Environment | null,
): boolean {
  const isStopped = state === 'suspended' && suspend_reason === 'expired_stop';
  return isStopped && Boolean(env?.pending_operation);
}

export type StateNoteKind = 'queued' | 'dormant';

/** What the end of the transcript says of a session that doesn't run, unless something else does. */
export function stateNoteKind(
  session: Session,
  env: Environment | null,
  lastRow: TimelineRow | undefined,
): StateNoteKind | undefined {
  if (session.state === 'queued') return 'queued';
  const isToldAbove =
    isWaitingForServer(session, env) || planGuideForSession(session, env) !== null;
  const isToldBefore = lastRow?.kind === 'status' && lastRow.runEnv === 'dormant';
  return session.state === 'suspended' && !isToldAbove && !isToldBefore ? 'dormant' : undefined;
}
