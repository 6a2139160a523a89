import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import type { PageActivity } from '#app/session-lists/index.ts';

const POLL_MS = 60_000;

export interface InboxFreshnessOptions {
  realtime: Pick<RealtimeClient, 'onStatusChange'>;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  page: Pick<PageActivity, 'onVisibilityChange'>;
  refresh: () => void;
  /** Asks for what nobody has told, for whoever is away, too. */
  catchUp: () => void;
}

/** Asks the service whenever the page may have missed something. Returns the end. */
export function keepInboxFresh(options: InboxFreshnessOptions): () => void {
  const { realtime, scheduler, page, refresh, catchUp } = options;

  // The first connection, too: what has come since the list was answered, nobody has told.
  const stopStatus = realtime.onStatusChange((status) => {
    if (status === 'open') catchUp();
  });
  const stopPage = page.onVisibilityChange(refresh);

  let timer: TimerHandle;
  function poll(): void {
    timer = scheduler.setTimeout(() => {
      refresh();
      poll();
    }, POLL_MS);
  }
  poll();

  // Before the first list nothing counts as new, and nobody would be told of anything.
  catchUp();
  return () => {
    stopStatus();
    stopPage();
    scheduler.clearTimeout(timer);
  };
}
