/*
 * Mounts the sidebar over canned answers and a fake realtime, and puts an object on the window
 * through which a driver runs the measurements. Its methods share one root and one app, so open
 * has to come before news and search. Events emitted into the shared listener set reach the app
 * through the realtime's onAnySessionState.
 */
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { AppServices } from '@qd/web-user/app/appServices.ts';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import type { Services } from '@qd/web-user/app/services/services.ts';
import '@qd/web-user/kit/ui/theme/base.css';
import { SidebarBody } from '@qd/web-user/sidebar/list/index.ts';
import { SidebarSearch } from '@qd/web-user/sidebar/search/SidebarSearch.tsx';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { fakeRealtime } from '@qd/web-user/testing/fakeRealtime.ts';
import { SidebarStage } from '@qd/web-user/testing/SidebarStage.tsx';
import { longestTask, nextFrame, nextTask, typeSlowly } from '../pageTiming.ts';

const PROJECTS = 200;
const CHATS = 4000;
/** The chats of the first project; the others share the rest. */
const LARGE = 300;

const timeAt = (minutes: number) => new Date(Date.UTC(2026, 0, 1, 0, minutes)).toISOString();
const projects = Array.from({ length: PROJECTS }, (_, index) => ({
  ...{ project_id: `p${index}`, name: `Project ${index}`, updated_at: timeAt(-index) },
}));
const sessions = Array.from({ length: CHATS }, (_, index): Session => {
  // Indexes 0 to 299 go to p0, then the remainder decides: 300 goes to p100, 301 to p101. It comes
  // round to p0 again at 400, 600 and so on up to 3800, so p0 ends up with 318 chats.
  const home = index < LARGE ? 0 : index % PROJECTS;
  const at = timeAt(-index);
  return {
    ...{ session_id: `s${index}`, project_id: `p${home}`, state: 'idle', title: `Chat ${index}` },
    ...{ revision: 1, last_seq: 0, updated_at: at, last_activity_at: at },
  };
});

const states = createListeners<SocketEvent>();
let root: Root | undefined;
let app: AppServices;
const hasEveryPage = () => true;

/**
 * Each API call waits for the given promise, so the caller decides when data arrives. Once it is
 * resolved, later calls no longer wait for it. Operations without an entry get an empty object.
 */
function startApp(answered: Promise<void>) {
  const answers: Record<string, object> = {
    'project.ListProjects': { projects },
    'session.ListRecentSessions': { sessions },
  };
  const realtime = fakeRealtime({ onAnySessionState: states.add });
  async function call(operation: string) {
    await answered;
    return answers[operation] ?? {};
  }
  return createAppServices({ call, socket: () => realtime } as unknown as Services, fakePlatform());
}

function draw(services: AppServices, beside?: ReactNode): void {
  // Drawing again on the same root updates the tree in place: SidebarBody keeps its position and
  // state while the element beside it comes and goes.
  root?.render(
    <SidebarStage app={services}>
      <SidebarBody hasPage={hasEveryPage} />
      {beside}
    </SidebarStage>,
  );
}

const bench = {
  async open(): Promise<void> {
    root?.unmount();
    let answer = () => {};
    // The promise runs its executor at once, so answer is already the resolver when it is called
    // below. The first draw is thus requested before any data can arrive.
    app = startApp(new Promise((resolve) => (answer = resolve)));
    root = createRoot(document.querySelector('#root')!);
    draw(app);
    answer();
    while (!document.querySelector('.sb-row')) await nextTask();
    await nextFrame();
  },

  /** How many components the news of a chat in view draws. */
  async news(count: number): Promise<number> {
    const before = window.drawnComponents;
    for (let index = 0; index < count; index += 1) {
      const state = index % 2 === 0 ? 'running' : 'idle';
      // The chat was loaded with revision 1, so the news counts on from 2: 30 events end at 31. A
      // second run without open in between would send the same revisions again.
      const payload = { session_id: 's1', state, revision: 2 + index };
      states.emit({ stream: 'session_state', type: state, session_id: 's1', payload });
      // A frame after each event keeps React from drawing several of them in one go, which would
      // make the average too low.
      await nextFrame();
    }
    const drawn = window.drawnComponents - before;
    // Without this check, news that never reached the view would pass as the best possible result.
    if (drawn === 0) throw new Error('The sidebar took no notice.');
    return drawn / count;
  },

  /** The longest task while the user types into the search. */
  async search(): Promise<number> {
    draw(app, <SidebarSearch anchor={{ current: null }} onClose={() => {}} onOpen={() => {}} />);
    while (!document.querySelector('.sr input')) await nextTask();
    await nextFrame();
    const typed = typeSlowly(document.querySelector('.sr input')!, 'chat 39');
    // The typing is not awaited on its own: its pending result goes to longestTask, so that the
    // watch can cover the time in which it runs.
    const longestMs = await longestTask(typed);
    draw(app);
    return longestMs;
  },
};

declare global {
  interface Window {
    sidebarBench: typeof bench;
    drawnComponents: number;
  }
}
// The driver finds the methods under this name. The counter drawnComponents is only read here, and
// has to be a number before news runs.
window.sidebarBench = bench;
