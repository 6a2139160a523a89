import type { QueuedMessage } from '@qd/contracts/events.ts';
import { capabilitiesOf } from '../capabilities.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { Delivery } from './agent.ts';
import { findUserMessage, isClosed, openApprovals, openTurn } from './history.ts';

// What an agent does next in a session: pure rules over what the session's log holds.

type SessionFacts = Pick<SessionLog, 'session' | 'events'>;

const BUSY_STATES: ReadonlySet<string> = new Set(['queued', 'starting', 'running', 'waiting']);

export function isBusy({ session }: Pick<SessionLog, 'session'>): boolean {
  return BUSY_STATES.has(session.state);
}

export function canSteer({ session, events }: SessionFacts): boolean {
  const isAble = capabilitiesOf(session.harness).supports_steer === true;
  return isAble && session.state === 'running' && openTurn(events) !== undefined;
}

export interface SentMessage {
  clientMsgId: string;
  delivery: Delivery | undefined;
  queue: readonly QueuedMessage[];
  isPlanMissing: boolean;
}

/** What becomes of a user's message. `known` and `queued`: it has come before. */
export type MessageStep =
  | 'refuse'
  | 'known'
  | 'queued'
  | 'awaitPlan'
  | 'answer'
  | 'steer'
  | 'queue';

export function stepOnMessage(log: SessionLog, message: SentMessage): MessageStep {
  const { clientMsgId, delivery, queue, isPlanMissing } = message;
  if (isClosed(log)) return 'refuse';
  if (findUserMessage(log.events, clientMsgId)) return 'known';
  if (queue.some((item) => item.clientMsgId === clientMsgId)) return 'queued';
  if (isPlanMissing) return 'awaitPlan';
  if (!isBusy(log)) return 'answer';
  return delivery === 'steer' && canSteer(log) ? 'steer' : 'queue';
}

/** What the machine of the session's tools changes when it comes: `resume` takes up lost work. */
export function stepOnMachine(log: SessionFacts): 'none' | 'resume' | 'begin' {
  if (waitsForMachine(log) && log.session.auto_resume_on_reconnect !== false) return 'resume';
  return waitsForComputer(log) ? 'begin' : 'none';
}

/**
 * A restart ends what ran. What waits for the user or a machine can still wait, unless it was to
 * expire. But it begins anew then, so nothing may have been changed yet: that would happen twice.
 */
export function stepAfterRestart(log: SessionFacts, hasChanged: boolean): 'none' | 'interrupt' {
  if (hasChanged && (isBusy(log) || waitsForMachine(log))) return 'interrupt';
  if (!isBusy(log) || waitsForComputer(log)) return 'none';
  const open = openApprovals(log.events);
  const canWait = open.length > 0 && open.every(({ expires_at }) => !expires_at);
  return canWait ? 'none' : 'interrupt';
}

export function waitsForMachine({ session }: SessionFacts): boolean {
  return session.state === 'paused' && session.pause_reason === 'helper_offline';
}

/** The computer that is to run the task hasn't connected yet. */
function waitsForComputer({ session, events }: SessionFacts): boolean {
  return session.state === 'queued' && session.exec_machine_id !== undefined && !openTurn(events);
}
