/*
 * Checks how a detection is shared, timed out and read, and which reason blocks a local run. The
 * first test takes one helper through a shared answer, a timeout and a new try, so its steps build
 * on each other and the request count runs on. The table then feeds parsed answers to
 * localRunAvailability.
 */
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import {
  detectHarnesses,
  detectionError,
  lastDetection,
  localRunAvailability,
  parseHarnessDetection,
} from './harnessDetection.ts';

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => vi.useRealTimers();
});

const claude = { kind: 'claude_code', status: 'ok', version: '2.1', hostable: true };
/**
 * Only claude survives parsing: codex has no version, 'x' is no record, and a default of 4 is no
 * string and becomes null.
 */
const answer = { items: [claude, { kind: 'codex', status: 'ok' }, 'x'], default: 4 };

it('asks the program once for everybody, and again after a failure', async () => {
  const request = vi.fn(async (): Promise<unknown> => answer);
  const helper = { request } as unknown as HelperPort;
  const found = { items: [claude], default: null };
  expect(await Promise.all([detectHarnesses(helper), detectHarnesses(helper)])).toEqual([
    found,
    found,
  ]);
  vi.advanceTimersByTime(29_000);
  await detectHarnesses(helper);
  expect(request).toHaveBeenCalledTimes(1);

  // This request never settles, so only the timeout of 20 seconds can end the check.
  request.mockReturnValueOnce(new Promise(() => {}));
  const late = detectHarnesses(helper, { force: true });
  await vi.advanceTimersByTimeAsync(20_000);
  expect([await late, detectionError(helper).en, lastDetection(helper)]).toEqual([
    null,
    'Timed out checking for harnesses on this computer',
    found,
  ]);
  // The failed check doesn't count as fresh, so this call asks a third time without force.
  expect(await detectHarnesses(helper)).toEqual(found);
  expect(request).toHaveBeenCalledTimes(3);
});

it.each([
  { harness: 'claude_code', items: [claude], why: undefined },
  { harness: undefined, items: [{ ...claude, status: 'old' }, claude], why: undefined },
  { harness: undefined, items: [], why: 'No harness available on this computer' },
  { harness: 'pi', items: [claude], why: 'Pi isn’t installed on this computer' },
  {
    harness: 'claude_code',
    items: [{ ...claude, status: 'old' }],
    why: 'Claude Code needs an update',
  },
  {
    harness: 'claude_code',
    items: [{ ...claude, hostable: false }],
    why: 'Claude Code runs only on a cloud server',
  },
])('$harness among $items.length: $why', ({ harness, items, why }) => {
  // No default is given here, so an undefined harness takes the first item that is ok and
  // hostable; in the second row that skips the old one.
  const detection = parseHarnessDetection({ items });
  expect(localRunAvailability(detection, harness).why?.en).toBe(why);
});
