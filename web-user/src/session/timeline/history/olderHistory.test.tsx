import { NetworkError } from '@qd/core/api/errors.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createOlderHistoryLoader } from './olderHistory.ts';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const page = (hasMoreBefore: boolean) => ({ delivered: 200, hasMoreBefore });

it('loads pages as long as the user is near the top', async () => {
  const view = { isNearTop: false };
  const load = vi.fn(async () => page(true));
  const { update } = createOlderHistoryLoader({ load, isNearTop: () => view.isNearTop });
  update();
  expect(load).toHaveBeenCalledTimes(0);

  view.isNearTop = true;
  update();
  update();
  expect(load).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(16);
  expect(load).toHaveBeenCalledTimes(2);

  view.isNearTop = false;
  await vi.advanceTimersByTimeAsync(1000);
  expect(load).toHaveBeenCalledTimes(2);
});

it('waits longer after each failure, and starts over after a success', async () => {
  const load = vi.fn().mockRejectedValue(new NetworkError());
  const { update, stop } = createOlderHistoryLoader({ load, isNearTop: () => true });
  const callsAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return load.mock.calls.length;
  };

  update();
  expect(await callsAfter(900)).toBe(1);
  update();
  expect(await callsAfter(200)).toBe(2);
  expect(await callsAfter(1800)).toBe(2);
  load.mockResolvedValueOnce(page(false));
  expect(await callsAfter(200)).toBe(3);

  update();
  expect(await callsAfter(1000)).toBe(5);
  stop();
  expect(await callsAfter(60_000)).toBe(5);
});
