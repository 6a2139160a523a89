/*
 * Checks the order of a device reset and its rate limit, with fakes that log each step and a clock
 * set by hand.
 */
import type { HelperStatus } from '@qd/core/ipc/records.ts';
import { expect, it } from 'vitest';
import { createDeviceReset } from './deviceReset.ts';

function setUp(state: 'started' | 'unavailable') {
  const steps: string[] = [];
  const clock = { nowMs: 0 };
  const reset = createDeviceReset({
    authReady: Promise.resolve(),
    auth: { signOut: async () => void steps.push('sign out') },
    deviceId: {
      reset: async () => {
        steps.push('new id');
        return 'id';
      },
    },
    helper: {
      status: (): HelperStatus => ({ state }),
      restart: () => {
        // The reset has to succeed even though the restart fails, since it doesn't wait for it.
        steps.push('restart');
        return Promise.reject(new Error('The app is quitting.'));
      },
    },
    now: () => clock.nowMs,
  });
  return { steps, clock, reset };
}

it('signs out, takes a new id and starts the running program over', async () => {
  const { steps, reset } = setUp('started');
  expect(await reset()).toBe('id');
  expect(steps).toEqual(['sign out', 'new id', 'restart']);
});

it('happens once a minute at most', async () => {
  const { steps, clock, reset } = setUp('unavailable');
  await reset();
  // One millisecond short of the limit is refused before any step runs. The refusal doesn't
  // restart the span, so 60,000 passes.
  clock.nowMs = 59_999;
  await expect(reset()).rejects.toThrow('操作太频繁，请稍后再试');
  clock.nowMs = 60_000;
  await reset();
  expect(steps).toEqual(['sign out', 'new id', 'sign out', 'new id']);
});
