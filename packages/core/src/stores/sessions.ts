import type { Session } from '@qd/contracts/session.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface SessionsState {
  readonly byId: Readonly<Record<string, Session>>;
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
  const store = createStore<SessionsState>({ byId: {}, ids: [], localExecHints: {} });

  return {
    ...store,
    upsertSessions(sessions) {
      store.setState(({ byId, ids }) => {
        if (sessions.every((session) => byId[session.session_id] === session)) return {};
        const arrived = sessions.map((session) => [session.session_id, session] as const);
        const newIds = new Set(arrived.map(([id]) => id).filter((id) => !Object.hasOwn(byId, id)));
        return {
          byId: { ...byId, ...Object.fromEntries(arrived) },
          ids: newIds.size > 0 ? [...ids, ...newIds] : ids,
        };
      });
    },
    removeSession(sessionId) {
      store.setState(({ byId, ids }) =>
        Object.hasOwn(byId, sessionId)
          ? { byId: withoutEntry(byId, sessionId), ids: ids.filter((id) => id !== sessionId) }
          : {},
      );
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
  return (state: SessionsState): Session | undefined => state.byId[sessionId];
}

export function selectLocalExecHint(sessionId: string) {
  return (state: SessionsState): LocalExecHint | undefined => state.localExecHints[sessionId];
}
