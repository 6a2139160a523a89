import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { forgetCheckoutReturn } from '#account/plus/index.ts';
import type { ShellFacts } from '#app/feature.ts';
import { HELD_ROUTE } from '#app/heldThreads.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useDelayedFlag, useInterval } from '#kit/ui/index.ts';
import { useHeldChat } from './setup/index.ts';

const POLL_MS = 5_000;
const POLL_FOR_MS = 10 * 60_000;

/** Takes the user back to the chat that waited for a plan, as soon as the plan is paid. */
export function HeldThreadResume({
  shell: { userId },
  children,
}: {
  shell: Pick<ShellFacts, 'userId'>;
  children: ReactNode;
}) {
  const { plan } = useWorkspace();
  const { loaded, unpaid, reload } = plan;
  const { store, thread } = useHeldChat(userId);
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const [wasHeldBefore] = useState(() => thread !== null);
  const wasUnpaid = useRef(thread?.unpaid === true && !thread.lostFiles);

  useEffect(() => {
    if (!loaded) return;
    if (unpaid) {
      wasUnpaid.current = true;
      if (thread && !thread.unpaid) store.set({ ...thread, unpaid: true });
      return;
    }
    if (!wasUnpaid.current || !thread) return;
    wasUnpaid.current = false;
    // Without some of its files, the user decides.
    if (thread.resume || !thread.unpaid || thread.lostFiles) return;
    store.set({ ...thread, resume: true });
    // The task that goes on now tells that the payment has arrived.
    forgetCheckoutReturn();
    if (pathname !== HELD_ROUTE) void navigate(HELD_ROUTE);
  }, [loaded, unpaid, store, thread, pathname, navigate]);

  // The payment may have been made in a page that took the place of this one.
  const isWaiting = wasHeldBefore && thread !== null && loaded && unpaid;
  const isLate = useDelayedFlag(isWaiting, POLL_FOR_MS);
  useInterval(
    () => (document.visibilityState === 'visible' ? reload() : undefined),
    POLL_MS,
    isWaiting && !isLate,
  );
  return children;
}
