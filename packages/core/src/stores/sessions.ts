import type { Session } from '@qd/contracts/session.ts';
import { lookUp } from '../lookUp.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface SessionsState {
  /** A map, since it is copied for every change of any session: thousands are copied in no time. */
  readonly byId: ReadonlyMap<string, Session>;
  /** In the order of their first arrival. */
  readonly ids: readonly string[];
  readonly localExecHints: Readonly<Record<string, LocalExecHint>>;
}

/** The session waits for the user to choose the project's folder on this computer. */
export type LocalExecHint = 'need_folder';

export interface SessionsStore extends Store<SessionsState> {
  upsertSessions: (sessions: readonly Session[]) => void;
  removeSession: (sessionId: string) => void;
}

export function createSessionsStore(): SessionsStore {
  const store = createStore<SessionsState>({ byId: new Map(), ids: [], localExecHints: {} });

  return {
    ...store,
    upsertSessions(sessions) {
      store.setState(({ byId, ids }) => {
        if (sessions.every((session) => byId.get(session.session_id) === session)) return {};
        const next = new Map(byId);
        for (const session of sessions) next.set(session.session_id, session);
        return { byId: next, ids: next.size > byId.size ? [...next.keys()] : ids };
      });
    },
    removeSession(sessionId) {
      store.setState(({ byId }) => {
        const next = new Map(byId);
        return next.delete(sessionId) ? { byId: next, ids: [...next.keys()] } : {};
      });
    },
  };
}

/** Without a hint, the session's hint is removed. */
export function setLocalExecHint(
  store: Store<SessionsState>,
  sessionId: string,
  hint: LocalExecHint | undefined,
): void {
  store.setState(({ localExecHints }) => ({
    localExecHints: hint
      ? withEntry(localExecHints, sessionId, hint)
      : withoutEntry(localExecHints, sessionId),
  }));
}

export function selectSession(sessionId: string) {
  return (state: SessionsState): Session | undefined => state.byId.get(sessionId);
}

export function selectLocalExecHint(sessionId: string) {
  return (state: SessionsState): LocalExecHint | undefined =>
    lookUp(state.localExecHints, sessionId);
}
