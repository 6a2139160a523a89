import type { Session, SessionState } from '@qd/contracts/session.ts';
import { deepEqual } from '../../deepEqual.ts';
import { isRecord } from '../../json.ts';
import type { SessionsStore } from '../../stores/sessions.ts';

/** Takes in a state change. One that tells nothing new leaves the store as it is. */
export function upsertSessionState(
  store: SessionsStore,
  sessionId: string,
  state: string,
  payload: unknown,
): void {
  const held = store.getState().byId.get(sessionId);
  const next = withSessionState(held, sessionId, state, payload);
  if (next && next !== held) store.upsertSessions([next]);
}

/**
 * The session after a state change. The change's payload may be the whole record, some changed fields,
 * or nothing that a session not known yet could be shown from.
 */
export function withSessionState(
  held: Session | undefined,
  sessionId: string,
  state: string,
  payload: unknown,
): Session | undefined {
  const record = recordOfSession(payload, sessionId);
  if (!held && !record) return undefined;
  if (record && isStaleSessionRecord(held, record)) return held;

  const isWhole = record?.standalone === true || Boolean(record?.project_id);
  const next = {
    ...(isWhole ? {} : held),
    ...record,
    session_id: sessionId,
    state: state as SessionState,
  };
  return deepEqual(next, held) ? held : next;
}

/** Whether the incoming record is no newer than the held one. */
export function isStaleSessionRecord(
  held: Session | undefined,
  incoming: Partial<Session>,
): boolean {
  if (!held) return false;
  if (typeof held.revision === 'number' && typeof incoming.revision === 'number') {
    return incoming.revision <= held.revision;
  }
  const steps = [
    signOfChange(held.control_epoch, incoming.control_epoch),
    signOfChange(held.last_seq, incoming.last_seq),
  ];
  // A new epoch may begin with a lower seq.
  if (steps.includes(1)) return false;
  if (steps.includes(-1)) return true;
  return Date.parse(incoming.updated_at ?? '') < Date.parse(held.updated_at ?? '');
}

function signOfChange(held: number | undefined, incoming: number | undefined): number {
  if (typeof held !== 'number' || typeof incoming !== 'number') return 0;
  return Math.sign(incoming - held);
}

/** Undefined when the payload says nothing besides the state. */
function recordOfSession(payload: unknown, sessionId: string): Partial<Session> | undefined {
  if (!isRecord(payload) || payload.session_id !== sessionId) return undefined;
  const saysMore = Object.keys(payload).some((key) => key !== 'session_id' && key !== 'state');
  return saysMore ? payload : undefined;
}
