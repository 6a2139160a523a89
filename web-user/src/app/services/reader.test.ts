import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { tellOfDoubt } from './askAgain.ts';
import { createReader } from './reader.ts';

it('reads anew when a change got lost, for as long as somebody waits for news', async () => {
  const read = vi.fn(async () => read.mock.calls.length);
  const take = vi.fn();
  const reader = createReader({ read, take, fail: () => {}, timers: createFakeScheduler() });
  tellOfDoubt();
  await reader.read();
  tellOfDoubt();
  await settlePromises();
  reader.stop();
  tellOfDoubt();
  expect(take.mock.calls).toEqual([[1], [2]]);
  expect(read).toHaveBeenCalledTimes(2);
});
