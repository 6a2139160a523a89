import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { useEffect } from 'react';
import { useLatest } from '#kit/ui/index.ts';

const POLL_MS = 2500;

export interface GrantPoll {
  listGrants: () => Promise<ConnectorGrant[]>;
  /** Ends what has waited too long, and tells whether anything still waits. */
  isWaiting: () => boolean;
  onGrants: (grants: ConnectorGrant[]) => void;
}

/**
 * Asks for the grants again and again for as long as something waits for one. With another `waiting`
 * it begins anew, and answers that are still on their way count no more.
 */
export function useGrantPoll(waiting: object | undefined, poll: GrantPoll): void {
  const latest = useLatest(poll);
  useEffect(() => {
    if (!waiting) return undefined;
    let isOver = false;
    const timer = setInterval(() => void ask(), POLL_MS);

    async function ask(): Promise<void> {
      const { isWaiting, listGrants } = latest.current;
      if (!isWaiting()) return;
      // The next one asks again.
      const grants = await listGrants().catch(() => undefined);
      if (grants && !isOver) latest.current.onGrants(grants);
    }

    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [waiting, latest]);
}
