import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';

/** Node's timers, as the core wants them. */
export const scheduler: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'> = {
  now: () => performance.now(),
  setTimeout: (run, delayMs) => setTimeout(run, delayMs) as unknown as TimerHandle,
  clearTimeout: (handle) => clearTimeout(handle as unknown as NodeJS.Timeout),
};
