/*
 * Checks that calls with the same key share one run and its answer, that a failure isn't kept, and
 * that a limit bounds what is.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { createIdempotency } from './idempotency.ts';

it('runs concurrent calls of one key once and gives each the same answer', async () => {
  const runOnce = createIdempotency({ answers: new Map() });
  // seq is the number of the run, taken before the pause. The pause keeps the first run unfinished
  // while the other calls arrive.
  const run = vi.fn(async () => {
    const seq = run.mock.calls.length;
    await sleep(1);
    return { seq };
  });

  const answers = await Promise.all(['k', 'k', 'k', 'other'].map((key) => runOnce(key, run)));

  expect(answers).toEqual([{ seq: 1 }, { seq: 1 }, { seq: 1 }, { seq: 2 }]);
  expect(await runOnce('k', run)).toEqual({ seq: 1 });
});

it('does not keep a failure: one of the waiting calls tries again', async () => {
  const runOnce = createIdempotency({ answers: new Map() });
  const run = vi.fn(async () => 'done').mockRejectedValueOnce(new Error('busy'));

  const outcomes = await Promise.allSettled([1, 2, 3].map(() => runOnce('k', run)));

  // The first call gets the error, the second runs again and the third shares its result: two
  // runs.
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
  expect(run).toHaveBeenCalledTimes(2);
});

it('forgets the oldest answer when there are too many', async () => {
  const runOnce = createIdempotency({ answers: new Map(), limit: 2 });
  const run = vi.fn(() => run.mock.calls.length);
  // With room for two, c pushes out a. Then b is repeated and a has to run again, which makes four
  // runs.
  for (const key of ['a', 'b', 'c', 'b', 'a']) await runOnce(key, run);

  expect(run).toHaveBeenCalledTimes(4);
});
