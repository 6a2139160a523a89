import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isRecord } from '@qd/core/json.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import type { UserEventRecord } from '../services/userEvents.ts';
import { loadSessions, recentSessions } from './loadSessions.ts';
import { mergeLists, updatedSince, upsertSessions, type ShellSessions } from './sessionLists.ts';

/** So many changes at once may not be all of them. */
const CHANGES_LIMIT = 100;

export interface ShellSessionsState {
  readonly lists: ShellSessions;
  readonly isLoaded: boolean;
}

/** For all who read the lists. */
export type ShellSessionsReader = Pick<Store<ShellSessionsState>, 'getState' | 'subscribe'>;

/** The recent sessions of one workspace. Nothing here rejects: what can't be loaded stays as it was. */
export interface ShellSessionsStore extends Store<ShellSessionsState> {
  /** Loads all lists. */
  reload: () => Promise<void>;
  /** Loads what has changed since the newest change that is known. */
  reloadChanged: () => Promise<void>;
  /** Takes in a state change that the service reports. */
  receive: (event: Pick<UserEventRecord, 'payload' | 'session_id'>) => void;
  /** Loads again for a new project whose sessions an earlier load may have missed. */
  setProjects: (projectIds: readonly string[]) => void;
}

export function createShellSessions(
  call: ApiClient['call'],
  workspaceId: string,
): ShellSessionsStore {
  const store = createStore<ShellSessionsState>({ lists: {}, isLoaded: false });
  const recent = recentSessions(call, workspaceId);
  /** What was reported while a request ran is newer than its answer, and goes on top of it. */
  const reportedDuring = new Set<Session[]>();
  let projectIds: readonly string[] | undefined;
  let isComplete = true;
  /** Lists that couldn't be loaded are older than the newest change that is known. */
  let hasFailed = false;
  let lastLoad = 0;
  let lastMerged = 0;

  function upsert(sessions: readonly Session[]): void {
    store.setState(({ lists }) => ({ lists: upsertSessions(lists, sessions) }));
  }

  async function noteReports<Answer>(ask: () => Promise<Answer>): Promise<[Answer, Session[]]> {
    const reported: Session[] = [];
    reportedDuring.add(reported);
    try {
      return [await ask(), reported];
    } finally {
      reportedDuring.delete(reported);
    }
  }

  async function reload(): Promise<void> {
    lastLoad += 1;
    const load = lastLoad;
    const projects = projectIds;
    const [loaded, reported] = await noteReports(() => loadSessions(recent, projects));
    // A load that began later has been faster.
    if (load < lastMerged) return;

    const loadedLists = Object.values(loaded?.lists ?? {});
    isComplete = loaded?.isComplete ?? false;
    hasFailed = !loaded || loadedLists.includes(undefined);
    // Without the projects, a part of the sessions is better than nothing, and no more than that.
    const isWorse = !isComplete && !projects && store.getState().isLoaded;
    if (loaded && !isWorse) {
      lastMerged = load;
      const hasAny = loadedLists.some((list) => list !== undefined);
      store.setState(({ lists, isLoaded }) => ({
        lists: upsertSessions(mergeLists(lists, loaded.lists), reported),
        isLoaded: isLoaded || hasAny,
      }));
    }
    if (!isComplete && projects !== projectIds) await reload();
  }

  async function reloadChanged(): Promise<void> {
    const updated_after = updatedSince(store.getState().lists);
    if (!updated_after || hasFailed) return reload();
    const filter = { updated_after, include_archived: true, page: { limit: CHANGES_LIMIT } };
    try {
      const [{ sessions }, reported] = await noteReports(() => recent(filter));
      if (sessions.length >= CHANGES_LIMIT) return await reload();
      upsert([...sessions, ...reported]);
    } catch {
      // The next occasion asks from the same moment on.
    }
  }

  function receive({ payload, session_id }: Pick<UserEventRecord, 'payload' | 'session_id'>): void {
    if (!isRecord(payload)) return;
    const id = typeof payload.session_id === 'string' ? payload.session_id : session_id;
    if (!id) return;
    const known = Object.values(store.getState().lists)
      .flat()
      .find((session) => session.session_id === id);
    const isPlaced = payload.standalone === true || Boolean(payload.project_id);
    if (!known && !(isPlaced && payload.state)) {
      // Too little to show it by.
      void reloadChanged();
      return;
    }
    const { standalone: _wasAlone, project_id: _oldProject, ...placeless } = known ?? {};
    const held = isPlaced ? placeless : known;
    const session = { ...held, ...payload, session_id: id } as Session;
    upsert([session]);
    for (const reported of reportedDuring) reported.push(session);
  }

  function setProjects(ids: readonly string[]): void {
    if (ids.join() === projectIds?.join()) return;
    projectIds = ids;
    if (!isComplete) void reload();
  }

  return { ...store, reload, reloadChanged, receive, setProjects };
}
