import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { createHostToken } from './hostToken.ts';

const HOUR_MS = 60 * 60_000;

/** A host whose tokens are named in order and last as long as given. */
function startSupplier({ lifeMs = HOUR_MS } = {}) {
  const scheduler = createFakeScheduler();
  // While the computer sleeps, only the time of day goes on.
  const asleep = { ms: 0 };
  const now = () => scheduler.now() + asleep.ms;
  const asked: string[] = [];
  let count = 0;
  const nextToken = async (): Promise<KelvaneToken | null> => {
    count += 1;
    return { access_token: `t${count}`, expires_at: now() + lifeMs, user_id: 'u1' };
  };
  const host = { answer: nextToken };
  const push = vi.fn();
  const online = createListeners<void>();
  const token = createHostToken({
    getToken(force) {
      asked.push(`${force ? 'fresh' : 'held'} at ${scheduler.now() / 1000}`);
      return host.answer();
    },
    push,
    onOnline: online.add,
    now,
    setTimer: scheduler.setTimeout,
    clearTimer: scheduler.clearTimeout,
  });
  return { token, host, nextToken, scheduler, asleep, asked, push, online };
}

it.each([
  { lifeMs: HOUR_MS, renewedMs: HOUR_MS - 120_000, why: 'two minutes ahead of the end' },
  { lifeMs: 149_000, renewedMs: 30_000, why: 'but not at once' },
  { lifeMs: -1, renewedMs: 30_000, why: 'nor for one that has expired' },
  // One timer of the page would overflow here and fire immediately.
  { lifeMs: 720 * HOUR_MS, renewedMs: 720 * HOUR_MS - 120_000, why: 'after a month too' },
])('renews after $renewedMs ms, $why, and pushes the new token', async ({ lifeMs, renewedMs }) => {
  const { token, scheduler, asked, push } = startSupplier({ lifeMs });
  await token.getToken();
  await scheduler.advance(renewedMs - 1);
  expect(push).not.toHaveBeenCalled();

  await scheduler.advance(1);
  expect(push.mock.calls).toMatchObject([[{ access_token: 't2' }]]);
  expect(asked).toEqual(['held at 0', `fresh at ${renewedMs / 1000}`]);
  expect(scheduler.pendingCount()).toBe(1);
});

it('renews in time although the computer has slept meanwhile', async () => {
  const { token, scheduler, asleep, push } = startSupplier();
  await token.getToken();
  await scheduler.advance(10 * 60_000);
  asleep.ms = 47.5 * 60_000;
  await scheduler.advance(60_000);
  expect(push).toHaveBeenCalledOnce();
});

it('keeps asking a host that fails, ever more slowly, and says so', async () => {
  const { token, host, nextToken, scheduler, asked } = startSupplier();
  host.answer = () => Promise.reject(new Error('offline'));
  const told = vi.fn();
  token.onRetry(told);
  const got = token.getToken();
  await scheduler.advance(90_000);
  expect(told).toHaveBeenCalledTimes(7);
  host.answer = nextToken;
  await scheduler.advance(30_000);

  expect(asked.map((line) => Number(line.split(' ').at(-1)))).toEqual([0, 1, 3, 7, 15, 31, 61, 91]);
  expect(await got).toMatchObject({ access_token: 't1' });
});

it('asks at once when the network is back, and soon again', async () => {
  const { token, host, scheduler, asked, online } = startSupplier();
  host.answer = () => Promise.reject(new Error('offline'));
  void token.getToken();
  await scheduler.advance(40_000);
  asked.length = 0;
  online.emit();
  await scheduler.advance(1000);
  expect(asked).toEqual(['held at 40', 'held at 41']);
  expect(scheduler.pendingCount()).toBe(1);
});

it('asks for a fresh token once per refusal, and delays a burst of them', async () => {
  const { token, scheduler, asked } = startSupplier();
  for (let time = 0; time < 4; time += 1) {
    token.onUnauthenticated();
    token.onUnauthenticated();
    void token.getToken();
  }
  void token.getToken();
  await scheduler.advance(9_999);
  expect(asked).toEqual(['fresh at 0', 'fresh at 0', 'fresh at 0', 'held at 0']);
  await scheduler.advance(1);
  expect(asked.at(-1)).toBe('fresh at 10');

  await scheduler.advance(60_000);
  token.onUnauthenticated();
  void token.getToken();
  expect(asked.at(-1)).toBe('fresh at 70');
});

it('lets nothing from before the sign-out through, and keeps nobody waiting for it', async () => {
  const { token, host, nextToken, scheduler, asked, push } = startSupplier();
  await token.getToken();
  host.answer = () => Promise.reject(new Error('offline'));
  const retried = token.getToken();
  await scheduler.advance(0);
  const late = Promise.withResolvers<KelvaneToken | null>();
  host.answer = () => late.promise;
  const answered = token.getToken();

  token.stop();
  expect([await retried, await answered]).toEqual([null, null]);
  late.resolve(await nextToken());
  host.answer = nextToken;
  const count = asked.length;
  await scheduler.advance(2 * HOUR_MS);
  expect([asked.length, push.mock.calls.length, scheduler.pendingCount()]).toEqual([count, 0, 0]);

  expect(await token.getToken()).toMatchObject({ access_token: 't3' });
});

it('takes "nobody is signed in" for an answer, also when it renews', async () => {
  const { token, host, scheduler, push } = startSupplier();
  await Promise.all([token.getToken(), token.getToken()]);
  expect(scheduler.pendingCount()).toBe(1);

  host.answer = async () => null;
  await scheduler.advance(2 * HOUR_MS);
  expect(push).not.toHaveBeenCalled();
  expect(await token.getToken()).toBeNull();
  expect(scheduler.pendingCount()).toBe(0);
});
