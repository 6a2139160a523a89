/*
 * Drives a real listener over HTTP to check which requests it refuses, when the browser gets its
 * answer, and how a wait ends without a callback.
 */
import { expect, it } from 'vitest';
import { LoopbackFailure, startLoopback } from './loopback.ts';

/**
 * Following the redirect would hide the 302 and its headers.
 */
const get = (url: string, method = 'GET') => fetch(url, { method, redirect: 'manual' });

it('answers the one right callback, only once the outcome is known', async () => {
  const { redirectUri, wait } = await startLoopback();
  // No wait has begun, so even this state matches nothing yet.
  expect((await get(`${redirectUri}?state=right`)).status).toBe(400);
  const callback = wait('right');

  expect((await get(`${redirectUri}?state=wrong`)).status).toBe(400);
  expect((await get(redirectUri)).status).toBe(400);
  expect((await get(`${redirectUri}?state=right`, 'POST')).status).toBe(404);
  expect((await get(new URL('/favicon.ico', redirectUri).href)).status).toBe(404);

  // Not awaited here: the response stays open until `finish` is called.
  const page = get(`${redirectUri}?state=right&code=a&code=b`);
  const { params, finish } = await callback;
  expect(params.get('code')).toBe('a');
  // The first match closed the listener, so a new connection fails outright instead of getting a
  // 400.
  await expect(get(`${redirectUri}?state=right`)).rejects.toThrow();

  finish('https://console.test/done');
  const { status, headers } = await page;
  expect([status, headers.get('location')]).toEqual([302, 'https://console.test/done']);
  expect(headers.get('cache-control')).toBe('no-store');
});

it('ends a wait when the time is up and when it is cancelled', async () => {
  const late = await startLoopback();
  await expect(late.wait('state', 0)).rejects.toEqual(new LoopbackFailure('timeout'));

  const unwanted = await startLoopback();
  const waiting = unwanted.wait('state');
  unwanted.cancel();
  // The second call finds no waiter left and does nothing.
  unwanted.cancel();
  await expect(waiting).rejects.toEqual(new LoopbackFailure('cancelled'));
  await expect(unwanted.wait('state')).rejects.toEqual(new LoopbackFailure('cancelled'));
});
