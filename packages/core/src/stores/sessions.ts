import type { Session } from '@qd/contracts/session.ts';
import { deepEqual } from '../deepEqual.ts';
import { lookUp } from '../lookUp.ts';
import {
  isInDoubt,
  knownFrom,
  shownSession,
  withAnswer,
  withDoubt,
  withNews,
  withRecord,
  withWish,
  withWishAnswered,
  type KnownSession,
  type SessionNews,
  type SessionWish,
} from './knownSession.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface SessionsState {
  /**
   * As views show them, with the user's changes that the service hasn't answered yet. A map, since it is
   * copied for every change of any session: thousands are copied in no time.
   */
  readonly byId: ReadonlyMap<string, Session>;
  /** In the order of their first arrival. */
  readonly ids: readonly string[];
  /** What is known of those that show anything besides the service's record. */
  readonly unsettled: ReadonlyMap<string, KnownSession>;
  /** Deleted ones. Late news of them bring nothing back. */
  readonly removed: ReadonlySet<string>;
  readonly localExecHints: Readonly<Record<string, LocalExecHint>>;
}

/** The session waits for the user to choose the project's folder on this computer. */
export type LocalExecHint = 'need_folder';

export interface SessionsStore extends Store<SessionsState> {
  /** Takes in records of the service, but none that is older than what is known. */
  upsertSessions: (sessions: readonly Session[]) => void;
  /** Takes in what the service tells by itself. Only a whole record makes a session known. */
  receiveNews: (sessionId: string, news: SessionNews) => void;
  /**
   * Call before the service is asked for a session: with its answer, the returned function settles all
   * that was in doubt.
   */
  ask: (sessionId: string) => (record: Session) => void;
  /**
   * Shows changes of the user, together. The returned function takes whether the service has made that of
   * each session.
   */
  wish: (
    changes: readonly (readonly [sessionId: string, change: Partial<Session>])[],
  ) => (isDone: (sessionId: string) => boolean) => void;
  /** Only the service can tell what has become of a session. */
  doubt: (sessionId: string) => void;
  /** For good: it was deleted. */
  removeSession: (sessionId: string) => void;
  /** Forgets all, as for another user. */
  clear: () => void;
}

type Change = (known: KnownSession | undefined) => KnownSession | undefined;

const NOTHING: SessionsState = {
  byId: new Map(),
  ids: [],
  unsettled: new Map(),
  removed: new Set(),
  localExecHints: {},
};

export function createSessionsStore(): SessionsStore {
  const store = createStore(NOTHING);
  /** Rises when all is forgotten, so that no answer from before is taken in. */
  let generation = 0;

  function known({ byId, unsettled }: Pick<SessionsState, 'byId' | 'unsettled'>, id: string) {
    const record = byId.get(id);
    return unsettled.get(id) ?? (record && knownFrom(record));
  }

  /** Writes what each change makes of what is known. One that tells nothing new returns just that. */
  function change(changes: readonly (readonly [sessionId: string, change: Change])[]): void {
    store.setState((state) => {
      const byId = new Map(state.byId);
      const unsettled = new Map(state.unsettled);
      let isChanged = false;
      for (const [id, changeOf] of changes) {
        const before = known({ byId, unsettled }, id);
        const next = changeOf(before);
        if (!next || next === before || state.removed.has(id)) continue;
        isChanged = true;
        const [held, shown] = [byId.get(id), shownSession(next)];
        byId.set(id, deepEqual(held, shown) ? held! : shown);
        if (next.news.length + next.wishes.length > 0) unsettled.set(id, next);
        else unsettled.delete(id);
      }
      if (!isChanged) return {};
      return { byId, unsettled, ids: byId.size > state.byId.size ? [...byId.keys()] : state.ids };
    });
  }

  return {
    ...store,
    upsertSessions: (records) =>
      change(records.map((record) => [record.session_id, (held) => withRecord(held, record)])),
    receiveNews: (sessionId, news) => change([[sessionId, (held) => withNews(held, news)]]),
    ask(sessionId) {
      const asked = known(store.getState(), sessionId);
      const begun = generation;
      return (record) => {
        if (begun === generation) change([[sessionId, (held) => withAnswer(held, asked, record)]]);
      };
    },
    wish(changes) {
      const wishes = changes.map(([id, wanted]): [string, SessionWish] => [
        id,
        { change: wanted, state: 'asked' },
      ]);
      change(wishes.map(([id, wish]) => [id, (held) => held && withWish(held, wish)]));
      return (isDone) =>
        change(
          wishes.map(([id, wish]) => [
            id,
            (held) => held && withWishAnswered(held, wish, isDone(id)),
          ]),
        );
    },
    doubt: (sessionId) => change([[sessionId, (held) => held && withDoubt(held)]]),
    removeSession(sessionId) {
      store.setState((state) => {
        const byId = new Map(state.byId);
        const unsettled = new Map(state.unsettled);
        unsettled.delete(sessionId);
        return {
          removed: new Set(state.removed).add(sessionId),
          ...(byId.delete(sessionId) && { byId, unsettled, ids: [...byId.keys()] }),
        };
      });
    },
    clear() {
      generation += 1;
      store.setState(NOTHING);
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

/** The sessions of which only the service can tell what is true. */
export function selectDoubted({ unsettled }: SessionsState): string[] {
  return [...unsettled].flatMap(([id, known]) => (isInDoubt(known) ? id : []));
}

export function selectLocalExecHint(sessionId: string) {
  return (state: SessionsState): LocalExecHint | undefined =>
    lookUp(state.localExecHints, sessionId);
}
