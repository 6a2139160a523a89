/*
 * Times the sidebar's sync layer without a page. A round builds its own stores over a fake API,
 * storage and scheduler, times the start until its promises settle, then sends 1,000 events one by
 * one and times each. Events reach the sync through the listener that it registers on the fake
 * realtime, and have no effect before that.
 */
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import {
  createSidebarSync,
  type SidebarSyncOptions,
} from '../web-user/src/app/session-lists/sync/sidebarSync.ts';
import { atShare, byName, type Figure, figures } from './figure.ts';
import { SIDEBAR_LIMITS } from './limits.ts';

/**
 * What the lists of projects and chats cost without their views: the first load, and the news of one
 * chat, which arrive for as long as anything runs.
 */

const PROJECTS = 200;
const FRAMES = 1000;
const ROUNDS = 9;

export default async function measureSidebar(): Promise<Figure[]> {
  await measure(4000); // lets the engine compile everything first
  const rounds = [];
  while (rounds.length < ROUNDS) rounds.push(await measure(4000));
  return figures('4000 chats', SIDEBAR_LIMITS, byName(rounds));
}

async function measure(chats: number): Promise<{ load: number; frame: number }> {
  const { stores, tell, start } = openSidebar(chats);
  const startedMs = performance.now();
  start();
  await settlePromises();
  const load = performance.now() - startedMs;

  const frameMs: number[] = [];
  for (let frame = 0; frame < FRAMES; frame += 1) {
    // With 4,000 chats and 1,000 frames the remainder never wraps, so s0 to s999 get one event
    // each. The chat must be in the store from the load, or this destructuring throws.
    const { session_id, revision = 0 } = stores.sessions.getState().byId.get(`s${frame % chats}`)!;
    const state = frame % 2 === 0 ? 'running' : 'idle';
    // The loaded times run backwards from the day before, so this one is later than all of them,
    // and a millisecond later than that of the previous event.
    const last_activity_at = new Date(Date.UTC(2026, 0, 2) + frame).toISOString();
    const news = { state, last_activity_at, last_seq: frame, revision: revision + 1 };
    // The lookup and the timestamp are done by now, so the clock covers little more than the
    // synchronous work of the listener.
    const beganMs = performance.now();
    tell({ stream: 'session_state', type: state, session_id, payload: { session_id, ...news } });
    frameMs.push(performance.now() - beganMs);
  }
  return { load, frame: atShare(frameMs, 0.5) };
}

function openSidebar(chats: number) {
  // Minutes may be negative, as Date.UTC carries them over: -90 gives 22:30 on the previous day.
  const timeAt = (minutes: number) => new Date(Date.UTC(2026, 0, 1, 0, minutes)).toISOString();
  const answers: Record<string, object> = {
    'project.ListProjects': {
      projects: Array.from({ length: PROJECTS }, (_, index) => ({ project_id: `p${index}` })),
    },
    'session.ListRecentSessions': {
      sessions: Array.from({ length: chats }, (_, index) => ({
        ...{ session_id: `s${index}`, project_id: `p${index % PROJECTS}`, state: 'idle' },
        ...{ title: `Chat ${index}`, revision: 1, last_seq: 0 },
        ...{ updated_at: timeAt(-index), last_activity_at: timeAt(-index) },
      })),
    },
  };
  let tell: (event: SocketEvent) => void = () => {};
  const never = () => () => {};
  const stores = createStores();
  const sync = createSidebarSync({
    stores,
    api: { call: async (operation: string) => answers[operation] ?? {} },
    platform: {
      caps: { canLocalFiles: true },
      onCapabilitiesChanged: never,
      storage: createFakeStorage(),
    },
    realtime: {
      ...{ connectionStatus: 'open', open() {}, subscribeProjects() {} },
      ...{ onStatusChange: never, onUserEvent: never },
      onAnySessionState(listener: typeof tell) {
        tell = listener;
        return () => {};
      },
    },
    workspaceId: 'w1',
    scheduler: createFakeScheduler(),
    page: { isVisible: () => true, onVisibilityChange: never, onFocus: never },
  } as unknown as SidebarSyncOptions);

  // The wrapper reads the variable when it is called. Handing out tell itself would fix whichever
  // function it holds now, even if the sync registers its listener later.
  return { stores, start: sync.start, tell: (event: SocketEvent) => tell(event) };
}
