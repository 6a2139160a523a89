import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { loadRetryDelay, withLoadRetry } from './retry.ts';

const apiError = (status: number, code = 'INTERNAL', retryAfter?: number) =>
  new ApiError(code, '', status, undefined, retryAfter);

it.each([
  { what: 'a lost connection', error: new NetworkError(), attempt: 0, delay: 1000 },
  { what: 'the last failure', error: new NetworkError(), attempt: 3, delay: undefined },
  { what: 'a server error', error: apiError(500), attempt: 1, delay: 2000 },
  { what: 'too many requests', error: apiError(429), attempt: 2, delay: 4000 },
  { what: 'a wish of the service', error: apiError(429, '', 7), attempt: 0, delay: 7000 },
  { what: 'a refusal', error: apiError(404, 'NOT_FOUND'), attempt: 0, delay: undefined },
  { what: 'a fault of the page', error: new TypeError(), attempt: 0, delay: undefined },
])('after $what waits $delay ms', ({ error, attempt, delay }) => {
  expect(loadRetryDelay(error, attempt)).toBe(delay);
});

it('stops trying when nobody waits any more', async () => {
  const scheduler = createFakeScheduler();
  const load = vi.fn().mockRejectedValue(new NetworkError());
  let isAlive = true;
  const result = withLoadRetry(scheduler, () => isAlive, load).catch(() => 'failed');
  await scheduler.advance(1000);
  isAlive = false;
  await scheduler.advance(60_000);
  expect([await result, load.mock.calls.length]).toEqual(['failed', 2]);
});
