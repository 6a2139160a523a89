import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';

/** Node's timers, as the core takes them. */
export const timers: Pick<Scheduler, 'setTimeout' | 'clearTimeout'> = {
  setTimeout: (run, delayMs) => setTimeout(run, delayMs) as unknown as TimerHandle,
  clearTimeout: (handle) => clearTimeout(handle as unknown as NodeJS.Timeout),
};
