import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it } from 'vitest';
import { coalesceRuns } from './coalesceRuns.ts';

it('gives all who ask during a run the one run after it', async () => {
  const runs: PromiseWithResolvers<void>[] = [];
  const run = coalesceRuns(() => {
    const { promise, ...settle } = Promise.withResolvers<void>();
    runs.push({ promise, ...settle });
    return promise;
  });
  const first = run().catch(() => 'failed');
  const others = [run(), run()];
  expect([runs.length, others[0] === others[1]]).toEqual([1, true]);

  runs[0]?.reject(new Error('Down'));
  expect(await first).toBe('failed');
  void run();
  await settlePromises();
  expect(runs).toHaveLength(2);
  runs[1]?.resolve();
  await others[0];
});
