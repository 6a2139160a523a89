import type { HostEvents } from '@qd/core/ipc/calls.ts';
import type { Emit } from '../ipc/ipc.ts';

export interface PendingOpens {
  openSession: (target: HostEvents['app:openSession']) => void;
  openRoute: (route: string) => void;
  /** The result of a connector's sign-in in the browser. */
  finishConnector: (callback: HostEvents['app:connectorCallback']) => void;
  /** Tells the page, which must be there, of everything once. */
  tell: (emit: Emit) => void;
}

/**
 * Holds what the page is to open until it can. Of sessions and routes the last one counts, since
 * the page can show only one.
 */
export function createPendingOpens(): PendingOpens {
  let session: HostEvents['app:openSession'] | null = null;
  let route: string | null = null;
  let connector: HostEvents['app:connectorCallback'] | null = null;

  return {
    openSession(target) {
      session = target;
      route = null;
    },
    openRoute(next) {
      route = next;
      session = null;
    },
    finishConnector(callback) {
      connector = callback;
    },
    tell(emit) {
      if (session) emit('app:openSession', session);
      if (route !== null) emit('app:openRoute', { route });
      if (connector) emit('app:connectorCallback', connector);
      session = null;
      route = null;
      connector = null;
    },
  };
}
