import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import { abortable } from '@qd/core/abortable.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { HostTokenSource, KelvaneToken } from '@qd/core/platform/auth.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';

export interface HostTokenOptions {
  /** Asks the host; `force`: for a fresh token in place of the one that the host holds. */
  getToken: (force: boolean) => Promise<KelvaneToken | null>;
  /** Receives every renewed token. */
  push: (token: KelvaneToken) => void;
  /** Tells when the computer is back on the network. Returns the removal of the listener. */
  onOnline?: (listener: () => void) => () => void;
  /** The time of day, in which tokens expire. */
  now?: () => number;
  setTimer?: Scheduler['setTimeout'];
  clearTimer?: Scheduler['clearTimeout'];
}

/** The page's end of the sign-in that the host keeps. */
export interface HostToken {
  /** Waits as long as the host fails. Null when nobody is signed in. */
  getToken: () => Promise<KelvaneToken | null>;
  /** The service has refused the token: the next one is a fresh one. */
  onUnauthenticated: () => void;
  onRetry: NonNullable<HostTokenSource['onRetry']>;
  /** Signed out. Whatever is under way ends with null; the next `getToken` begins anew. */
  stop: () => void;
}

const RENEW_BEFORE_MS = 120_000;
const RENEW_MIN_MS = 30_000;
const RETRY_MIN_MS = 1_000;
const RETRY_MAX_MS = 30_000;
const FORCE_BURST = 3;
const FORCE_WINDOW_MS = 60_000;
const FORCE_BACKOFF_MS = 10_000;
/**
 * How often the time of day is looked at, too. Timers stand still while the computer sleeps, and a token
 * that expires before they are through takes the interface away from under the user.
 */
const CHECK_MS = 30_000;

const page = createBrowserScheduler();

/** Fetches tokens from the host and renews the latest one shortly before it expires. */
export function createHostToken({
  getToken: askHost,
  push,
  onOnline = () => () => {},
  now = Date.now,
  setTimer = page.setTimeout,
  clearTimer = page.clearTimeout,
}: HostTokenOptions): HostToken {
  let isForceNext = false;
  let forcedMs: number[] = [];
  let renewal: TimerHandle | undefined;
  // Aborted by the sign-out. Whoever still waits then must not keep the next user waiting, and may
  // neither renew nor push.
  let session = new AbortController();
  const retries = createListeners<void>();

  const sleep = (ms: number) => new Promise<void>((resolve) => setTimer(resolve, ms));

  /** Whoever sits before the page is not to wait for a network that is there. */
  function sleepUntilOnline(ms: number): Promise<'rested' | 'online'> {
    return new Promise((resolve) => {
      const timer = setTimer(() => end('rested'), ms);
      const stopListening = onOnline(() => end('online'));
      const end = (how: 'rested' | 'online') => {
        clearTimer(timer);
        stopListening();
        resolve(how);
      };
    });
  }

  async function getToken(): Promise<KelvaneToken | null> {
    const force = isForceNext;
    isForceNext = false;
    if (force) {
      const nowMs = now();
      forcedMs = [...forcedMs.filter((ms) => nowMs - ms < FORCE_WINDOW_MS), nowMs];
      if (forcedMs.length > FORCE_BURST) await sleep(FORCE_BACKOFF_MS);
    }
    return fetchToken(force);
  }

  async function fetchToken(force: boolean): Promise<KelvaneToken | null> {
    const { signal } = session;
    let retryMs = RETRY_MIN_MS;
    while (!signal.aborted) {
      try {
        const token = await abortable(askHost(force), signal);
        if (token) renewIn(Math.max(token.expires_at - now() - RENEW_BEFORE_MS, RENEW_MIN_MS));
        return token;
      } catch {
        // The host can't reach the sign-in service. It will.
        retries.emit();
        const how = await abortable(sleepUntilOnline(retryMs), signal).catch(() => undefined);
        retryMs = how === 'online' ? RETRY_MIN_MS : Math.min(2 * retryMs, RETRY_MAX_MS);
      }
    }
    return null;
  }

  /** Whichever comes first: the end of the wait, or the time of day at which it would end now. */
  function renewIn(waitMs: number, dueMs = now() + waitMs): void {
    clearTimer(renewal);
    const stepMs = Math.min(waitMs, dueMs - now());
    renewal =
      stepMs > CHECK_MS
        ? setTimer(() => renewIn(waitMs - CHECK_MS, dueMs), CHECK_MS)
        : setTimer(() => void renew(), stepMs);
  }

  async function renew(): Promise<void> {
    const { signal } = session;
    const token = await fetchToken(true);
    if (token && !signal.aborted) push(token);
  }

  return {
    getToken,
    onUnauthenticated() {
      isForceNext = true;
    },
    onRetry: retries.add,
    stop() {
      session.abort();
      session = new AbortController();
      isForceNext = false;
      forcedMs = [];
      clearTimer(renewal);
    },
  };
}
