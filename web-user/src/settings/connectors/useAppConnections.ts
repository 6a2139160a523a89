/*
 * Runs the browser authorizations of apps side by side, with one map from provider to deadline and
 * page as the shared state. connect puts an app into the map, and it leaves again through the
 * grant poll, a result handed to its waiter, a failed start or its deadline. Handlers read the map
 * through readPending, which is current even before the next render, while what is drawn uses
 * `pending`.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ConnectorCatalogEntry, ConnectorGrant } from '@qd/contracts/connector.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useToast } from '#kit/ui/index.ts';
import { connectorFailure } from './connectorFailures.ts';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import { useConnectorToasts } from './connectorToasts.ts';
import { activeGrantOf } from './grants.ts';
import { startConnect, USUAL_WAIT_MS } from './startConnect.ts';
import type { ConnectorWaiter } from './useConnectorResults.ts';
import { useCurrentState } from './useCurrentState.ts';
import type { Grants } from './useGrants.ts';
import { useGrantPoll } from './useGrantPoll.ts';

interface PendingConnect {
  /** When it counts as given up. */
  until: number;
  /** The page on which the user authorizes, once the service has named it. */
  url?: string;
}

/** Apps whose authorization goes on. */
type PendingAppConnects = ReadonlyMap<string, PendingConnect>;

export interface AppConnections {
  isPending: (provider: string) => boolean;
  connect: (entry: ConnectorCatalogEntry) => Promise<void>;
  /** Opens the page once more: a browser may have blocked it. Undefined while there is none. */
  reopenOf: (provider: string) => (() => void) | undefined;
  waiterOf: (provider: string) => ConnectorWaiter;
}

/** Connects apps, any number at a time. Each waits in its row. */
export function useAppConnections(
  catalog: readonly ConnectorCatalogEntry[],
  grants: Grants,
): AppConnections {
  const t = useT();
  const env = useSettingsEnv();
  const toast = useToast();
  const toasts = useConnectorToasts();
  const [pending, readPending, setPending] = useCurrentState<PendingAppConnects>(new Map());
  const nameOf = (provider: string) =>
    catalog.find((entry) => entry.provider === provider)?.name ?? provider;

  function wait(provider: string, connect: PendingConnect): void {
    // The map is copied, never changed in place: a new object makes React render and makes
    // useGrantPoll begin anew with the current set.
    setPending(new Map(readPending()).set(provider, connect));
  }

  function reopenOf(provider: string): (() => void) | undefined {
    const url = pending.get(provider)?.url;
    return url === undefined ? undefined : () => env.openExternal(url);
  }

  /** False when the app didn't wait any more. */
  function stopWaiting(provider: string): boolean {
    const others = new Map(readPending());
    const hasWaited = others.delete(provider);
    if (hasWaited) setPending(others);
    return hasWaited;
  }

  async function connect({ provider, name }: ConnectorCatalogEntry): Promise<void> {
    // readPending already knows of a first click that hasn't been rendered yet, so a double click
    // starts one authorization.
    if (readPending().has(provider)) return;
    // The app waits before the service has answered, so its row reacts at once. This deadline is
    // provisional and gives way to the service's own.
    wait(provider, { until: serviceNow() + USUAL_WAIT_MS });
    try {
      const { url, expiresAt } = await startConnect(env, 'connector.StartConnect', { provider });
      // The poll may have ended the wait during the request; setting it again would bring back an
      // app that is already done.
      if (readPending().has(provider)) wait(provider, { until: expiresAt, url });
      env.openExternal(url);
      toast(t(texts.appPageOpened, { name }));
    } catch (error) {
      stopWaiting(provider);
      if (isApiErrorCode(error, 'NOT_IMPLEMENTED')) toast(t(commonWords.comingSoon));
      else toasts.failed(name, errorMessage(error));
    }
  }

  const waiterOf = (provider: string): ConnectorWaiter => ({
    complete(list: ConnectorGrant[]) {
      // The poll and the redirect may both report the same success. Only the one that still finds
      // the app waiting shows the toast.
      if (stopWaiting(provider)) toasts.connected(nameOf(provider), activeGrantOf(list, provider));
    },
    fail(reason) {
      stopWaiting(provider);
      toasts.failed(nameOf(provider), connectorFailure(reason));
    },
  });

  useGrantPoll(pending.size > 0 ? pending : undefined, {
    listGrants: grants.list,
    isWaiting() {
      // stopWaiting writes a copy, so the map under this loop stays whole. With deadlines 100 and
      // 200 at time 150, the first app is dropped with a toast and the second keeps the poll
      // going.
      for (const [provider, { until }] of readPending()) {
        if (serviceNow() < until) continue;
        stopWaiting(provider);
        toast(t(texts.appNotCompleted, { name: nameOf(provider) }));
      }
      return readPending().size > 0;
    },
    onGrants(list) {
      const connected = [...readPending().keys()].filter((one) => activeGrantOf(list, one));
      if (connected.length === 0) return;
      // The rows get the new grants before the waits end, so an app doesn't fall back to
      // unconnected in between.
      grants.showConnected(list);
      for (const provider of connected) waiterOf(provider).complete(list);
    },
  });

  return { isPending: (provider) => pending.has(provider), connect, reopenOf, waiterOf };
}
