import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import { useEffect, useRef } from 'react';
import type { ConnectorResult } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { Grants } from './useGrants.ts';

/** Who began authorizations of a provider, and learns how they ended. */
export interface ConnectorWaiter {
  complete: (grants: ConnectorGrant[]) => void;
  fail: (reason: string) => void;
}

/**
 * Hands out the authorizations that have led back to the app. The pane alone may listen: what has
 * arrived while nobody did goes to the first who does.
 */
export function useConnectorResults(
  grants: Grants,
  waiterOf: (provider: string) => ConnectorWaiter | undefined,
): void {
  const { connectorOAuth } = useSettingsEnv();
  const latest = useLatest({ grants, waiterOf });
  const resultCount = useRef(0);

  useEffect(() => {
    async function settle({ provider, ...result }: ConnectorResult): Promise<void> {
      resultCount.current += 1;
      const ticket = resultCount.current;
      const waiter = latest.current.waiterOf(provider);
      if (!waiter) return;
      if (result.status === 'error') {
        waiter.fail(result.reason);
        return;
      }
      // The rows keep what they show, and whoever waits asks again.
      const list = await latest.current.grants.list().catch(() => undefined);
      if (!list || ticket !== resultCount.current) return;
      latest.current.grants.showConnected(list);
      latest.current.waiterOf(provider)?.complete(list);
    }

    const stop = connectorOAuth?.onResult((result) => void settle(result));
    return () => {
      resultCount.current += 1;
      stop?.();
    };
  }, [connectorOAuth, latest]);
}
