import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { SubagentsState, SubagentView } from '../domain/subagents/subagents.ts';

const FIRST_EVENT_MS = Date.parse('2026-01-01T00:00:00.000Z');

export function fakeSession(fields: Partial<Session> = {}): Session {
  return {
    session_id: 's1',
    state: 'idle',
    project_id: 'p1',
    title: 'Session',
    revision: 1,
    control_epoch: 1,
    last_seq: 0,
    ...fields,
  };
}

/** An event of session `s1`, one second after the one before it. */
export function fakeEvent<Payload>(
  seq: number,
  type: string,
  payload: Payload,
  fields: Partial<PersistedEvent> = {},
): PersistedEvent<Payload> {
  return {
    session_id: 's1',
    seq,
    type,
    created_at: new Date(FIRST_EVENT_MS + seq * 1000).toISOString(),
    ...fields,
    payload,
  };
}

/** A session's subagents, in this order. */
export function fakeSubagents(...views: readonly SubagentView[]): SubagentsState {
  return { views, positions: new Map(views.map(({ id }, position) => [id, position])) };
}

export function fakeSubagent(id: string, fields: Partial<SubagentView> = {}): SubagentView {
  return {
    id,
    order: 1,
    task: `Task ${id}`,
    brief: '',
    model: '',
    status: 'run',
    background: false,
    steps: [],
    files: [],
    ...fields,
  };
}
