import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { dialogRequests } from './accessState.ts';
import { FloatingAccess } from './AccessRequestDialog.tsx';
import { createAccessQueue, type AccessQueue } from './createAccessQueue.ts';

/** One program asks one user, however many interfaces the page holds. The newest one shows it. */
interface SharedQueue {
  queue: AccessQueue;
  apps: AppServices[];
  leaveApp: () => void;
  stop: () => void;
}

const sharedQueues = new WeakMap<HelperPort, SharedQueue>();

/** The queue of this computer's program for an interface, until it is released. */
export function acquireAccessQueue(
  app: AppServices,
  helper: HelperPort,
): { queue: AccessQueue; release: () => void } {
  const shared = sharedQueues.get(helper) ?? startShared(helper);
  sharedQueues.set(helper, shared);
  shared.apps.push(app);
  moveToNewest(shared);

  return {
    queue: shared.queue,
    release() {
      if (!shared.apps.includes(app)) return;
      shared.apps = shared.apps.filter((other) => other !== app);
      moveToNewest(shared);
      if (shared.apps.length > 0) return;
      shared.stop();
      sharedQueues.delete(helper);
    },
  };
}

function startShared(helper: HelperPort): SharedQueue {
  const queue = createAccessQueue(helper);
  return { queue, apps: [], leaveApp: () => {}, stop: queue.start() };
}

function moveToNewest(shared: SharedQueue): void {
  shared.leaveApp();
  const app = shared.apps.at(-1);
  shared.leaveApp = app ? enterApp(app, shared.queue) : () => {};
}

function enterApp(app: AppServices, queue: AccessQueue): () => void {
  const { approvals, rows, sessions } = app.stores;
  const unbind = queue.bindApprovals(approvals, (sessionId) => {
    const seqs = selectRows(sessionId)(rows.getState()).map(({ seq }) => seq ?? 0);
    if (seqs.length === 0) return undefined;
    // The rows of a chat that isn't open may end long before this.
    const { last_seq = 0 } = selectSession(sessionId)(sessions.getState()) ?? {};
    return Math.max(last_seq, ...seqs);
  });
  const closeDialog = mountAccessDialog(app, queue);
  return () => {
    closeDialog();
    unbind();
  };
}

/** Keeps the floating dialog open while it has something to ask. Returns the end. */
function mountAccessDialog(app: AppServices, queue: AccessQueue): () => void {
  let close: (() => void) | undefined;

  function end(): void {
    close?.();
    close = undefined;
  }
  function follow(): void {
    if (dialogRequests(queue.get()).length === 0) end();
    else if (!close) open();
  }
  function open(): void {
    const closed = askInDialog<void>(app, (answer) => {
      close = answer;
      return <FloatingAccess queue={queue} />;
    });
    const own = close;
    void closed.then(() => {
      // A sign-out closes it too.
      if (close === own) close = undefined;
    });
  }

  const unsubscribe = queue.subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    end();
  };
}
