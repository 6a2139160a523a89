/*
 * Runs followMachines on fake timers with scripted answers, and checks when it reads, what it
 * passes on and what ends it. Time moves only when a test advances it, so the counts of calls show
 * which timer or retry has fired. Stale signals come from a hand-made onStale that keeps the
 * callback for the test to call.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { followMachines } from './followMachines.ts';

const mac: Machine = { machine_id: 'm1', kind: 'desktop', name: 'Mac', status: 'online' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('tries until the first list is there, and keeps it when a later read fails', async () => {
  // Six reads are scripted: two failures, the first list, a failure, the same list with a new
  // last_seen_at, and then a real change.
  const list = vi
    .fn<() => Promise<Machine[]>>()
    .mockRejectedValueOnce(new NetworkError())
    .mockRejectedValueOnce(new NetworkError())
    .mockResolvedValueOnce([mac])
    .mockRejectedValueOnce(new NetworkError())
    .mockResolvedValueOnce([{ ...mac, last_seen_at: '2026-01-01T00:00:00Z' }])
    .mockResolvedValue([{ ...mac, exec_enabled: false }]);
  const onChange = vi.fn();
  const stop = followMachines({ list, intervalMs: 10_000, onChange });

  await vi.advanceTimersByTimeAsync(6_000);
  expect(onChange.mock.calls).toEqual([[[mac]]]);
  await vi.advanceTimersByTimeAsync(14_000);
  // Five reads but one report: the fourth failed, and the fifth differs only in last_seen_at,
  // which the comparison leaves out.
  expect([list.mock.calls.length, onChange.mock.calls.length]).toEqual([5, 1]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(onChange).toHaveBeenLastCalledWith([{ ...mac, exec_enabled: false }]);

  stop();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(list).toHaveBeenCalledTimes(6);
});

it('asks no more once the list is known and nobody wants it fresh', async () => {
  const list = vi.fn(async () => [mac]);
  followMachines({ list, onChange: vi.fn() });
  // Without intervalMs no timer is set after an answer, so even 120 seconds bring no second read.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(list).toHaveBeenCalledOnce();
});

it('reads at once what can’t be right any more, and then goes on in one round', async () => {
  const list = vi.fn(async (_maxAgeMs?: number) => [mac]);
  let readAgain = () => {};
  const onStale = (callback: () => void) => {
    readAgain = callback;
    return () => (readAgain = () => {});
  };
  const stop = followMachines({ list, intervalMs: 10_000, onStale, onChange: vi.fn() });
  await vi.advanceTimersByTimeAsync(1_000);
  readAgain();
  readAgain();
  await vi.advanceTimersByTimeAsync(10_000);
  // Both stale reads ask with a max age of 0, but the first is outdated when it answers and sets
  // no timer. So one timer remains, and its read takes half the interval, 5_000.
  expect(list.mock.calls.map(([maxAgeMs]) => maxAgeMs)).toEqual([undefined, 0, 0, 5_000]);
  stop();
  readAgain();
  expect(list).toHaveBeenCalledTimes(4);
});

it('drops an older list that comes after a newer one', async () => {
  const answers: ((machines: Machine[]) => void)[] = [];
  const list = () => new Promise<Machine[]>((resolve) => answers.push(resolve));
  let readAgain = () => {};
  const onStale = (callback: () => void) => {
    readAgain = callback;
    return () => {};
  };
  const onChange = vi.fn();
  followMachines({ list, onStale, onChange });
  readAgain();
  // The second read is answered first; the empty list of the first then arrives with an old ticket
  // and must not reach onChange.
  answers[1]?.([mac]);
  await vi.advanceTimersByTimeAsync(0);
  answers[0]?.([]);
  await vi.advanceTimersByTimeAsync(0);
  expect(onChange.mock.calls).toEqual([[[mac]]]);
});
