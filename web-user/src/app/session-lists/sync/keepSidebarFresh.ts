import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import { joinUndos } from '@qd/core/undos.ts';
import type { PageActivity } from './pageActivity.ts';

const POLL_MS = 15_000;
/** A page out of sight for this long follows no projects. */
const HIDDEN_MS = 60_000;
/** Whoever comes back this soon has missed nothing. */
const FRESH_MS = 10_000;

export interface FreshnessOptions {
  realtime: Pick<RealtimeClient, 'open' | 'connectionStatus' | 'onStatusChange'>;
  scheduler: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'>;
  page: PageActivity;
  /** Asks for the sessions that have changed. */
  loadChanges: () => void;
  /** Nobody reports what is done to them elsewhere. */
  loadProjects: () => void;
  /** Looks at what other pages of this device have stored. */
  followPages: () => void;
  /** Asks for all that may have changed while nothing could be heard. */
  catchUp: () => void;
  /** When the service was asked last, by the scheduler's clock. */
  lastLoadMs: () => number;
  /** Something is going on that the service doesn't report to this page. */
  mayMissNews: () => boolean;
  /** Follows the projects, or none. */
  follow: (isFollowing: boolean) => void;
}

/** Asks the service whenever the page may have missed something. Returns the end. */
export function keepSidebarFresh(options: FreshnessOptions): () => void {
  const { realtime, scheduler, page, loadChanges, catchUp, lastLoadMs, follow } = options;
  const { followPages, loadProjects } = options;

  // The first connection, too: what has changed since the load was answered, nobody has told.
  const stopStatus = realtime.onStatusChange((status) => {
    if (status === 'open') catchUp();
  });
  realtime.open();

  let poll: TimerHandle;
  function pollLater(): void {
    poll = scheduler.setTimeout(() => {
      if (page.isVisible()) {
        followPages();
        loadProjects();
        if (options.mayMissNews()) loadChanges();
      }
      pollLater();
    }, POLL_MS);
  }
  pollLater();

  let isFollowing = true;
  let hiding: TimerHandle | undefined;
  function checkVisibility(): void {
    scheduler.clearTimeout(hiding);
    if (!page.isVisible()) {
      hiding = scheduler.setTimeout(() => {
        isFollowing = false;
        follow(false);
      }, HIDDEN_MS);
    } else if (isFollowing) {
      comeBack();
    } else {
      isFollowing = true;
      follow(true);
      catchUp();
    }
  }
  function comeBack(): void {
    followPages();
    const isFresh = scheduler.now() - lastLoadMs() < FRESH_MS;
    if (page.isVisible() && isFollowing && !isFresh) catchUp();
  }
  const stop = joinUndos([page.onVisibilityChange(checkVisibility), page.onFocus(comeBack)]);

  return () => {
    stopStatus();
    scheduler.clearTimeout(poll);
    scheduler.clearTimeout(hiding);
    stop();
  };
}
