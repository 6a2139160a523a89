/*
 * Puts the desktop's parts together and decides what one part's events mean for the others. A
 * link's ticket stands for a pass, which the page reads and the stream redeems. When a stream with
 * control ends, or never comes, control ends too, at once or after a grace period. Control always
 * changes in its own table before the streams are closed, so that a closing stream finds its grant
 * already void.
 */
import type { DesktopPageMessage } from '@qd/contracts/desktop.ts';
import type { PreviewPortsChangedEvent } from '@qd/contracts/preview.ts';
import type { Endpoint } from '../http/endpoint.ts';
import { createTickets } from '../signIn/tickets.ts';
import type { ServiceState } from '../state.ts';
import { createControl, desktops } from './control.ts';
import { desktopHandlers } from './handlers.ts';
import { createScreens, type ScreensOptions } from './screens.ts';
import { createStreams, IDLE, type StreamPass } from './streams.ts';
import { createTraffic } from './traffic.ts';
import { clientFile, PAGE_PATH, STREAM_PATH, viewerPage } from './viewerPage.ts';

export { STREAM_PATH as DESKTOP_STREAM_PATH } from './viewerPage.ts';

export interface DesktopsOptions extends Pick<ScreensOptions, 'findPage' | 'log'> {
  state: ServiceState;
  env?: NodeJS.ProcessEnv;
}

/**
 * The time a user has from asking for the link until its stream opens.
 */
const TICKET_MS = 5 * 60_000;
/**
 * Counted per workspace over its open streams. One with control counts as well.
 */
const MAX_VIEWS = 3;
const IDLE_MS = 30 * 60_000;
/** Control that no stream uses ends after this time. */
const LOST_MS = 60_000;

/**
 * The desktops of the cloud servers. Each workspace has a screen of its own on this machine, which
 * starts when somebody wants to see it.
 *
 *   client ─ OpenDesktop ─→ ticket ─→ page ─→ stream ─→ screen: X server and browser
 *                 └ control, one grant at a time ─┘
 */
export function startDesktops({ state, findPage, log, env = process.env }: DesktopsOptions) {
  const control = createControl(state);
  const traffic = createTraffic(state);
  const tickets = createTickets<StreamPass>({ now: state.now, lifetimeMs: TICKET_MS });
  // At most one timer per workspace. A timer that has fired stays in the map, where clearing it
  // again does no harm.
  const lostTimers = new Map<string, NodeJS.Timeout>();
  // Streams and screens need each other. `screens` is declared further down, but `fileOf` reads it
  // only when a stream asks, by which time both exist.
  const streams = createStreams({
    redeem: tickets.redeem,
    refusalOf,
    fileOf: (workspaceId) => screens.find(workspaceId)?.streamFile,
    onTraffic: (workspaceId, bytes) => traffic.add(workspaceId, bytes),
    onEnd({ workspaceId, epoch }, isIdle) {
      // A view has no epoch, so its end changes nothing. Neither does the end of a stream whose
      // grant has been replaced or handed back.
      if (epoch === undefined || !control.holds(workspaceId, epoch)) return;
      // An idle user loses control at once. Any other end may be a dropped connection, so the page
      // gets a minute to come back.
      if (isIdle) endControl(workspaceId);
      else expectStream(workspaceId);
    },
  });
  const screens = createScreens({
    findPage,
    log,
    env,
    now: state.now,
    isWatched: (workspaceId) => streams.of(workspaceId).length > 0,
  });

  // Undefined lets the stream through. A lost grant is checked first, so its page hears 409 even
  // when the relay is broken or the views are full.
  function refusalOf(pass: StreamPass): DesktopPageMessage | undefined {
    const { workspaceId, epoch, isRelayed } = pass;
    const isTaken = epoch !== undefined && !control.holds(workspaceId, epoch);
    if (isTaken) return { qd: 'desktop', state: 'limited', status: 409 };
    if (isRelayed && state.settings.brokenRelay) {
      return { qd: 'desktop', state: 'unavailable', status: 502, reason: 'relay_lost' };
    }
    // With two streams open a third is let in, as 2 < 3. With three open the next gets 429.
    return streams.of(workspaceId).length < MAX_VIEWS
      ? undefined
      : { qd: 'desktop', state: 'limited', status: 429 };
  }

  // Taking first makes the old epoch void, so the previous page's closing stream doesn't start a
  // wait of its own. The new grant has no stream yet, since its ticket is issued only after this
  // returns.
  function takeControl(workspaceId: string, userId: string): number {
    const epoch = control.take(workspaceId, userId);
    streams.endControl(workspaceId, { qd: 'desktop', state: 'limited', status: 409 });
    expectStream(workspaceId);
    return epoch;
  }

  // The order matters: once control has ended, the streams closed here find in `onEnd` that their
  // epoch no longer holds, and don't end it a second time.
  function endControl(workspaceId: string): void {
    control.end(workspaceId);
    streams.endControl(workspaceId, { qd: 'desktop', state: 'reauth' });
  }

  /** Whoever has control looks at the screen, or loses it soon. */
  function expectStream(workspaceId: string): void {
    clearTimeout(lostTimers.get(workspaceId));
    // Remembers the grant the timer is for, so that only a stream of this very grant counts as
    // use.
    const { control_epoch } = desktops(state).get(workspaceId) ?? {};
    const timer = setTimeout(() => {
      const isUsed = streams.of(workspaceId).some(({ epoch }) => epoch === control_epoch);
      // Grants count from 1, so the fallback 0 matches none that `take` has given.
      if (!isUsed && control.holds(workspaceId, control_epoch ?? 0)) endControl(workspaceId);
    }, LOST_MS);
    lostTimers.set(workspaceId, timer.unref());
  }

  /** What an agent has begun to serve comes up on the screen, as it would on its own machine. */
  const stopFollowing = state.subscribe((notice) => {
    if (notice.kind !== 'user' || notice.type !== 'preview.ports_changed') return;
    const { project_id, added } = notice.payload as PreviewPortsChangedEvent;
    const workspaceId = state.projects.get(project_id)?.workspace_id ?? '';
    const screen = screens.find(workspaceId);
    // Only a screen that is already open follows. New ports don't start one, and a notice that
    // merely removes ports leaves the page as it is.
    if (screen && added.length > 0) void findPage(workspaceId).then(screen.show);
  });

  const endpoint: Endpoint = (request, { pathname, searchParams }) => {
    // Undefined leaves a request that isn't meant for the desktop's pages unanswered here.
    if (request.method !== 'GET' || !pathname.startsWith(PAGE_PATH)) return undefined;
    if (pathname !== PAGE_PATH) return clientFile(pathname);

    const ticket = searchParams.get('ticket') ?? '';
    // Only reads the pass, because the stream still has to redeem the same ticket. Without a pass
    // the page comes all the same, without control and without a picture.
    const pass = tickets.read(ticket);
    return viewerPage(
      {
        path: `${STREAM_PATH}?ticket=${encodeURIComponent(ticket)}`,
        hasControl: pass?.epoch !== undefined,
        idleMs: IDLE_MS,
        idleCode: IDLE,
      },
      pass?.picture,
    );
  };

  // Stops the timers along with the streams and screens. Notes to the chats that were still
  // waiting for a user's return are dropped, not sent early.
  function leave(): void {
    stopFollowing();
    for (const timer of lostTimers.values()) clearTimeout(timer);
    control.close();
    streams.close();
    screens.close();
  }

  return {
    handlers: desktopHandlers({ screens, traffic, takeControl, endControl, issue: tickets.issue }),
    endpoint,
    upgrade: streams.upgrade,
    leave,
  };
}
