import { hearServiceTime, serviceNow } from '@qd/browser/serviceClock.ts';
import { pageFetch, type Fetch } from '@qd/browser/http.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { createAskAgain } from '../../services/askAgain.ts';
import { pageLocalStorage, readLocalStorage, writeLocalStorage } from '../storage/localStorage.ts';
import {
  clearWebAuth,
  getCookieSession,
  setCookieSession,
  type CookieSession,
} from './webAuthStore.ts';

/** The browser version's sign-in, which the service keeps in cookies of the page's origin. */
export interface WebSessionClient {
  /** Whether somebody is signed in, asked of the service. */
  check: () => Promise<boolean>;
  /** Renews the session. Whoever asks meanwhile gets the same answer. */
  refresh: () => Promise<boolean>;
  /** Gives the session up on this page alone. */
  expire: () => void;
  logout: () => Promise<void>;
}

export interface WebSessionClientOptions {
  /** Empty for the page's own origin. */
  baseUrl?: string;
  fetchImpl?: Fetch;
  /** How long before its end the session is renewed. */
  refreshAheadMs?: number;
}

const ANSWER_LIMIT_MS = 15_000;
/** By then the sign-in page shows, which says more. */
const FAILURES_TOLD = 3;
const REFRESH_MIN_MS = 5_000;
const REFRESH_RETRY_MS = 30_000;
/** Tells when the access of a session ends that the user has left, until the service knows of that. */
const LEFT_SESSION_KEY = 'qd.leftSession';
/** The page's timers hold 31 bits: a longer wait would end at once. */
const WAIT_MAX_MS = 24 * 60 * 60_000;

export function createWebSessionClient({
  baseUrl = '',
  fetchImpl = pageFetch,
  refreshAheadMs = 60_000,
}: WebSessionClientOptions = {}): WebSessionClient {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let refreshing: Promise<boolean> | undefined;

  async function request(method: 'GET' | 'POST', name: string): Promise<Response> {
    const answer = await fetchImpl(`${baseUrl}/auth/v1/${name}`, {
      method,
      credentials: 'same-origin',
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
      headers: { Accept: 'application/json' },
    });
    hearServiceTime(answer);
    if (answer.status >= 500) throw new Error(`HTTP ${answer.status}`);
    return answer;
  }

  /** A line that fails is no sign-out: it goes on asking, also behind the sign-in page. */
  function check(): Promise<boolean> {
    const { promise, resolve } = Promise.withResolvers<boolean>();
    let failures = 0;
    const again = createAskAgain(sharedScheduler(), () => void ask());
    async function ask(): Promise<void> {
      try {
        resolve(await read());
        again.done();
      } catch (cause) {
        again.failed(new NetworkError(undefined, { cause }));
        failures += 1;
        if (failures === FAILURES_TOLD) resolve(false);
      }
    }
    void ask();
    return promise;
  }

  async function read(): Promise<boolean> {
    const answer = await request('GET', 'session');
    if (!answer.ok) return false;
    const session = await sessionIn(answer);
    if (isLeft(session)) {
      await endSession();
      return false;
    }
    return apply(session) || apply(await sessionIn(await request('POST', 'refresh')));
  }

  function refresh(): Promise<boolean> {
    if (!getCookieSession()) return Promise.resolve(false);
    refreshing ??= refreshOnce().finally(() => {
      refreshing = undefined;
    });
    return refreshing;
  }

  async function refreshOnce(): Promise<boolean> {
    try {
      const answer = await request('POST', 'refresh');
      if (answer.ok || answer.status === 401) {
        const session = answer.ok ? await sessionIn(answer) : null;
        // After a sign-out in the meantime the answer must not sign in again.
        return getCookieSession() !== null && apply(session);
      }
    } catch {
      // The service can't be reached. The session may be as good as before.
    }
    refreshAt(serviceNow() + REFRESH_RETRY_MS);
    return false;
  }

  function apply(session: CookieSession | null): boolean {
    if (!session) {
      expire();
      return false;
    }
    clearTimeout(timer);
    setCookieSession(session);
    if (session.access_expires_at !== undefined) {
      refreshAt(session.access_expires_at - refreshAheadMs);
    }
    return true;
  }

  function refreshAt(dueMs: number): void {
    clearTimeout(timer);
    const waitMs = Math.max(REFRESH_MIN_MS, dueMs - serviceNow());
    timer =
      waitMs > WAIT_MAX_MS
        ? setTimeout(() => refreshAt(dueMs), WAIT_MAX_MS)
        : setTimeout(() => void refresh(), waitMs);
  }

  function expire(): void {
    clearTimeout(timer);
    if (getCookieSession()) setCookieSession(null);
  }

  async function logout(): Promise<void> {
    clearTimeout(timer);
    const session = getCookieSession();
    if (session) {
      writeLocalStorage(pageLocalStorage(), LEFT_SESSION_KEY, String(session.access_expires_at));
      await endSession();
    }
    clearWebAuth();
  }

  /** The page forgets the user also when the service can't be told, and the next page tells it then. */
  async function endSession(): Promise<void> {
    const answer = await request('POST', 'logout').catch(() => undefined);
    if (answer?.ok || answer?.status === 401) pageLocalStorage()?.removeItem(LEFT_SESSION_KEY);
  }

  return { check, refresh, expire, logout };
}

/** Whether the user has signed out of the session, or of the one that a renewal would bring back. */
function isLeft(session: CookieSession | null): boolean {
  const storage = pageLocalStorage();
  const leftUntil = readLocalStorage(storage, LEFT_SESSION_KEY);
  if (leftUntil === undefined) return false;
  if (!session || session.access_expires_at === Number(leftUntil)) return true;
  // They have signed in again since.
  storage?.removeItem(LEFT_SESSION_KEY);
  return false;
}

/** The session that an answer of the service tells of; null when it tells of none. */
async function sessionIn(answer: Response): Promise<CookieSession | null> {
  const state = parseJson(await answer.text());
  if (!isRecord(state) || state.authenticated !== true || !isRecord(state.user)) return null;

  const { user_id, display_name } = state.user as Pick<CookieSession, 'user_id' | 'display_name'>;
  const expiresAt = Date.parse(String(state.access_expires_at));
  return Number.isNaN(expiresAt)
    ? { user_id, display_name }
    : { user_id, display_name, access_expires_at: expiresAt };
}

/**
 * A session client for a platform that exists before its services do. It makes its own on first use
 * unless `bind` has supplied the services' one.
 */
export function lazyWebSessionClient(create: () => WebSessionClient): {
  webAuth: WebSessionClient;
  bind: (client: WebSessionClient) => void;
} {
  let client: WebSessionClient | undefined;
  const current = () => (client ??= create());

  return {
    webAuth: {
      check: () => current().check(),
      refresh: () => current().refresh(),
      expire: () => current().expire(),
      logout: () => current().logout(),
    },
    bind: (newClient) => {
      client = newClient;
    },
  };
}
