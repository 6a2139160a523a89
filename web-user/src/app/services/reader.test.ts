import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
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

it('tells what it was asked for in vain, and of other looks only that the service has refused', async () => {
  let failure: Error | undefined = new NetworkError('asked');
  const read = async () => {
    if (failure) throw failure;
  };
  const fail = vi.fn();
  const reader = createReader({ read, take: () => {}, fail, timers: createFakeScheduler() });
  await reader.read();
  failure = undefined;
  await reader.read();
  for (const later of [new NetworkError('unasked'), new ApiError('NOT_FOUND', 'Gone', 404)]) {
    failure = later;
    tellOfDoubt();
    await settlePromises();
  }
  reader.stop();
  expect(fail.mock.calls.map(([{ message }]) => message)).toEqual(['asked', 'Gone']);
});
