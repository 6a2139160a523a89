/*
 * Runs the session client against scripted answers and a fake clock. A test hands `startClient`
 * the answers in the order they will be asked for, moves time forward, then compares the recorded
 * requests and the state of the auth store. That store belongs to the module rather than to a
 * client, so it is cleared before each test. The later tests let several clients share one store,
 * as pages that are opened one after the other do.
 */
import type { Fetch } from '@qd/browser/http.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  clearWebAuth,
  getCookieSession,
  isWebSignedIn,
  setCookieSession,
  setWebToken,
} from './webAuthStore.ts';
import { createWebSessionClient } from './webSession.ts';

const NOW = Date.parse('2026-01-01T00:00:00Z');
const HOUR_MS = 60 * 60_000;
const user = { user_id: 'u1', display_name: 'Ann' };

/**
 * Counts the expiry from the clock at the moment of the call. Without an argument it sends 'soon',
 * which doesn't parse as a date: the session then counts as signed in but has no known end, and no
 * renewal timer is set.
 */
const signedIn = (expiresInMs?: number) =>
  Response.json({
    authenticated: true,
    user,
    access_expires_at:
      expiresInMs === undefined ? 'soon' : new Date(Date.now() + expiresInMs).toISOString(),
  });
const signedOut = () => Response.json({ authenticated: false });
/**
 * The body has to be null, since `Response` throws when a 204 is given one.
 */
const status = (code: number) => new Response(null, { status: code });

/** Answers the requests in their order, and keeps what was asked. */
function startClient(...answers: (Response | Promise<Response>)[]) {
  const requests: string[] = [];
  const fetchImpl: Fetch = async (url, init) => {
    requests.push(`${init?.method} ${url as string}`);
    // Once the answers have run out, each further request is rejected as `fetch` does without a
    // connection. An empty list therefore plays a page that is offline.
    return (await answers.shift()) ?? Promise.reject(new TypeError('Failed to fetch'));
  };
  return { client: createWebSessionClient({ fetchImpl }), requests };
}

const SESSION = 'GET /auth/v1/session';
const REFRESH = 'POST /auth/v1/refresh';

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  clearWebAuth();
});

describe('check', () => {
  it.each([
    { why: 'the session holds', answers: [signedIn()], result: true, asked: [SESSION] },
    {
      why: 'a renewal brings the session back',
      answers: [signedOut(), signedIn()],
      result: true,
      asked: [SESSION, REFRESH],
    },
    {
      why: 'a session without a user is none, and one renewal is all that is tried',
      answers: [Response.json({ authenticated: true }), status(401)],
      result: false,
      asked: [SESSION, REFRESH],
    },
    {
      why: 'the service fails twice',
      answers: [status(502), status(502), signedIn()],
      result: true,
      asked: [SESSION, SESSION, SESSION],
    },
    {
      why: 'there is no connection',
      answers: [],
      result: false,
      asked: [SESSION, SESSION, SESSION],
    },
  ])('gives $result when $why', async ({ answers, result, asked }) => {
    const { client, requests } = startClient(...answers);

    const checked = client.check();
    // Has to cover both waits between the three tries, yet end before a fourth: the row without a
    // connection expects exactly three requests.
    await vi.advanceTimersByTimeAsync(3_000);
    expect(await checked).toBe(result);
    expect(isWebSignedIn()).toBe(result);
    expect(requests).toEqual(asked);
  });
});

it('finds the user behind the sign-in page once the line is back', async () => {
  const { client } = startClient(status(503), status(503), status(503), signedIn());
  const checked = client.check();
  await vi.advanceTimersByTimeAsync(3_000);
  // The third failure settles the promise with false, but the asking goes on. The fourth answer
  // can therefore only show in the store, no longer in `checked`.
  expect([await checked, isWebSignedIn()]).toEqual([false, false]);
  await vi.advanceTimersByTimeAsync(4_000);
  expect(isWebSignedIn()).toBe(true);
});

describe('renewal', () => {
  // The due time is the expiry less 60,000 ms. An hour gives 3,540,000 ms. 62,000 ms would leave
  // 2,000, which the client raises to its minimum of 5,000. 720 hours are 2,592,000,000 ms, more
  // than the 2,147,483,647 a timer can hold, so the client waits 29 full days and then the
  // remaining 23 hours and 59 minutes.
  it.each([
    { why: 'a minute ahead of the end', expiresInMs: HOUR_MS, afterMs: HOUR_MS - 60_000 },
    { why: 'never at once', expiresInMs: 62_000, afterMs: 5_000 },
    // The page's timers would overflow here and fire immediately.
    { why: 'after a month too', expiresInMs: 720 * HOUR_MS, afterMs: 720 * HOUR_MS - 60_000 },
  ])('comes $why', async ({ expiresInMs, afterMs }) => {
    // The renewal's answer names no end, so no further timer may be left when the count is taken
    // below.
    const { client, requests } = startClient(signedIn(expiresInMs), signedIn());
    await client.check();

    await vi.advanceTimersByTimeAsync(afterMs - 1);
    expect(requests).toEqual([SESSION]);
    await vi.advanceTimersByTimeAsync(1);
    expect(requests).toEqual([SESSION, REFRESH]);
    expect(vi.getTimerCount()).toBe(0);
  });

  it('outlives a failing service and tries again', async () => {
    // Put into the store directly, because `refresh` asks nothing while the store holds no cookie
    // session.
    setCookieSession(user);
    const { client, requests } = startClient(status(500), signedIn());

    // Both calls share one request. A 500 says nothing about the session, so the user stays and
    // the next try is due 30,000 ms later.
    expect(await Promise.all([client.refresh(), client.refresh()])).toEqual([false, false]);
    expect(requests).toEqual([REFRESH]);
    expect(getCookieSession()).toEqual(user);

    await vi.advanceTimersByTimeAsync(30_000);
    expect(requests).toEqual([REFRESH, REFRESH]);
  });

  it('ends the session when the service refuses it', async () => {
    setCookieSession(user);
    const { client, requests } = startClient(status(401));

    expect(await client.refresh()).toBe(false);
    expect(isWebSignedIn()).toBe(false);
    // The 401 has emptied the store, so this second call answers false without a request.
    expect(await client.refresh()).toBe(false);
    expect(requests).toEqual([REFRESH]);
  });

  it('does not sign in again when it ends after the sign-out', async () => {
    setCookieSession(user);
    // Keeps the renewal open until the sign-out is through. Its late answer is a valid session,
    // which would sign the user in again if the client didn't look at the store once more.
    const renewal = Promise.withResolvers<Response>();
    const { client } = startClient(renewal.promise, status(204));
    const refreshed = client.refresh();

    await client.logout();
    renewal.resolve(signedIn(HOUR_MS));

    expect(await refreshed).toBe(false);
    expect(isWebSignedIn()).toBe(false);
  });
});

it('signs out also without a connection, and tells the service only of a session', async () => {
  const { client, requests } = startClient();
  // A token is no cookie session: signing out clears it without telling the service.
  setWebToken({ access_token: 'a', expires_at: NOW + 1, user_id: 'u1' });
  await client.logout();
  expect([isWebSignedIn(), requests]).toEqual([false, []]);

  setCookieSession(user);
  await client.logout();
  await settlePromises();
  expect([isWebSignedIn(), requests]).toEqual([false, ['POST /auth/v1/logout']]);
});

it('ends a session that the user has left without a connection, and no later one', async () => {
  const kept = new Map<string, string>();
  // One storage for all three clients below, so that the note of a left session passes from one
  // page to the next.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  });
  const page = startClient(signedIn(HOUR_MS));
  await page.client.check();
  await page.client.logout();

  // The clock stands still, so the first answer has the same expiry as the session that was left
  // and is signed out; the 502 keeps the note. The second answer tells of no session, but with the
  // note still there the sign-out is sent again, and the 204 removes it. Only the third check goes
  // on to try a renewal.
  const left = [signedIn(HOUR_MS), status(502), signedOut(), status(204)];
  const next = startClient(...left, signedOut(), status(401));
  expect(await next.client.check()).toBe(false);
  expect(await next.client.check()).toBe(false);
  expect(await next.client.check()).toBe(false);
  const LOGOUT = 'POST /auth/v1/logout';
  expect(next.requests).toEqual([SESSION, LOGOUT, SESSION, LOGOUT, SESSION, REFRESH]);

  // The 500 leaves the note behind once more. The next session ends after two hours instead of
  // one, so it counts as a new sign-in and is kept.
  const again = startClient(signedIn(HOUR_MS), status(500), signedIn(2 * HOUR_MS), signedIn());
  await again.client.check();
  await again.client.logout();
  expect(await again.client.check()).toBe(true);
  expect(await again.client.check()).toBe(true);
});
