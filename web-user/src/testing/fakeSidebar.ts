/*
 * Runs the real sidebar sync and stores over a service held in memory. Requests go through `call`
 * to the table `answers`, which is looked up anew each time, so a test can swap an entry while the
 * sidebar runs. Events go the other way: the `tell` functions, `loseConnection` and `show` emit to
 * the listeners that the sync was given, then let promises settle, so a test can look at the
 * stores right after awaiting them.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { SidebarPrefs } from '@qd/contracts/sidebar.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connection/connectionInfo.ts';
import { followSessions } from '@qd/core/realtime/followSessions.ts';
import { SessionCache } from '@qd/core/realtime/session-cache.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { createSidebarSync } from '#app/session-lists/sync/sidebarSync.ts';
import { fakePlatform } from './fakePlatform.ts';

type Answer = (params: Record<string, any>) => unknown;

/** A time of the day on which everything here happens. */
export const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
/**
 * Both times are the same minute. `fields` can set them apart, and `updated_at` is the one by
 * which the recent list is filtered.
 */
export const chat = (session_id: string, minute: number, fields: Partial<Session> = {}) =>
  fakeSession({ session_id, updated_at: at(minute), last_activity_at: at(minute), ...fields });

export interface SidebarWorld {
  projects?: Project[];
  sessions?: Session[];
  /** Of which no list tells any more. */
  older?: Session[];
  prefs?: SidebarPrefs;
  storage?: ReturnType<typeof createFakeStorage>;
  legacySeen?: () => unknown;
  /** Operations that fail at first. */
  failing?: readonly string[];
}

/** A running sidebar over a small service, whose answers a test may replace, hold back or let fail. */
export async function startFakeSidebar(options: SidebarWorld = {}) {
  const { storage = createFakeStorage(), legacySeen, failing = [], ...world } = options;
  // What the test gives replaces a default list as a whole. The answers read this object at each
  // request, so changes to it show from the next one on.
  const service = {
    projects: [{ project_id: 'p1' }, { project_id: 'p2' }],
    sessions: [chat('s1', 1)],
    older: [],
    prefs: { workspace_id: 'w1', updated_at: at(0) },
    ...world,
  } as Required<Pick<SidebarWorld, 'projects' | 'sessions' | 'older' | 'prefs'>>;
  const answers: Record<string, Answer> = {
    'project.ListProjects': () => ({ projects: service.projects }),
    'session.ListRecentSessions': ({ updated_after }) => ({
      sessions: service.sessions.filter(
        ({ state, updated_at = '' }) =>
          (state !== 'deleted' || updated_after) && updated_at > (updated_after ?? ''),
      ),
    }),
    'session.GetSession'({ session_id }) {
      const all = [...service.sessions, ...service.older];
      const session = all.find((one) => one.session_id === session_id);
      if (session && session.state !== 'deleted') return session;
      throw new ApiError('NOT_FOUND', 'Gone', 404);
    },
    'workspace.GetSidebarPrefs': () => service.prefs,
    'workspace.UpdateSidebarPrefs'({ workspace_id: _id, updated_at, ...changes }) {
      // A change that names the version it is based on is refused if that is no longer the current
      // one. Without `updated_at` it always goes through.
      if (updated_at && updated_at !== service.prefs.updated_at) {
        throw new ApiError('CONFLICT', 'Old', 409);
      }
      // One millisecond on from the last version, so each update gets a new one without a clock:
      // 00:00:00.000 is followed by 00:00:00.001.
      const newer = new Date(Date.parse(service.prefs.updated_at ?? at(0)) + 1).toISOString();
      service.prefs = { ...service.prefs, ...changes, updated_at: newer };
      return service.prefs;
    },
  };
  // Copied before the failing operations are put in, so `mend` can bring the working answers back.
  const usual = { ...answers };
  for (const operation of failing) {
    answers[operation] = () => Promise.reject(new Error('Down'));
  }
  // Answers are cloned, so the sidebar can't change the service's own objects, nor see a later
  // change to them without asking.
  const call = vi.fn(async (operation: string, params: Record<string, any> = {}) =>
    structuredClone(await answers[operation]?.(params)),
  );
  const states = createListeners<SocketEvent>();
  const userEvents = createListeners<SocketEvent>();
  const statuses = createListeners<ConnectionStatus>();
  const realtime = {
    connectionStatus: 'connecting' as ConnectionStatus,
    open: vi.fn(),
    subscribeProjects: vi.fn(),
    onAnySessionState: states.add,
    onUserEvent: userEvents.add,
    onStatusChange: statuses.add,
  };
  const visibility = createListeners<void>();
  const focus = createListeners<void>();
  let isVisible = true;
  const scheduler = createFakeScheduler();
  const stores = createStores();
  const api = { call } as unknown as AppServices['api'];
  // Connects the session events to the store before the sync starts, so that none can be missed.
  followSessions(realtime, stores.sessions);
  const sync = createSidebarSync({
    ...{ api, stores, realtime, scheduler, legacySeen },
    platform: fakePlatform({ storage }),
    sessionCache: new SessionCache({ storage, scheduler, now: Date.now }),
    workspaceId: 'w1',
    page: {
      isVisible: () => isVisible,
      onVisibilityChange: visibility.add,
      onFocus: focus.add,
    },
  });
  const stop = sync.start();
  await settlePromises();
  // Set without telling the listeners: the first start doesn't count as a connection that came
  // back.
  realtime.connectionStatus = 'open';

  /** Keeps an operation's answers back until the returned function is called. */
  function hold(operation: string): () => Promise<void> {
    const answer = answers[operation]!;
    const held: (() => void)[] = [];
    answers[operation] = async (params) => {
      // Answered and copied first, then kept back. What arrives late is therefore the state at the
      // time of asking, even if the service has changed since.
      const told = structuredClone(await answer(params));
      await new Promise<void>((resolve) => void held.push(resolve));
      return told;
    };
    return async () => {
      // Lets requests that have just begun reach their wait, since only those already in `held`
      // are released below.
      await settlePromises();
      // Put back before the release, so requests that follow from the late answers aren't held as
      // well.
      answers[operation] = answer;
      for (const release of held) release();
      await settlePromises();
    };
  }

  async function tell(payload: Partial<Session>): Promise<void> {
    const { session_id, state = 'idle' } = payload;
    states.emit({ stream: 'session_state', type: state, session_id, payload });
    await settlePromises();
  }

  async function tellPrefs(payload: SidebarPrefs): Promise<void> {
    userEvents.emit({ type: 'workspace.sidebar_prefs_changed', payload });
    await settlePromises();
  }

  async function loseConnection(meanwhile: () => void): Promise<void> {
    // The field changes before the event in both directions, so a listener that reads
    // `connectionStatus` finds what it was just told. `meanwhile` runs between the two, for
    // changes of which no event tells.
    realtime.connectionStatus = 'reconnecting';
    statuses.emit('reconnecting');
    meanwhile();
    realtime.connectionStatus = 'open';
    statuses.emit('open');
    await settlePromises();
  }

  async function show(visible: boolean): Promise<void> {
    // Set first, because listeners get no value and have to ask `isVisible`.
    isVisible = visible;
    visibility.emit();
    await settlePromises();
  }

  return {
    ...{ service, answers, api, stores, sync, storage, scheduler, realtime, stop },
    ...{ hold, tell, tellPrefs, loseConnection, show },
    // Undoes `failing`, and also whatever a test has put in place of these answers. Requests
    // already held still wait for their release.
    mend: () => Object.assign(answers, usual),
    groups: () => stores.sidebar.getState().groups,
    unread: () => Object.keys(stores.sidebar.getState().unreadBySession),
    /** What the service was asked of one operation. */
    calls: (operation: string) =>
      call.mock.calls.filter(([name]) => name === operation).map(([, params]) => params),
  };
}
