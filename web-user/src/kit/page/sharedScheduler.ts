import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import type { Scheduler } from '@qd/core/runtime.ts';

let scheduler: Scheduler | undefined;

/** The page's one clock, made on first use. */
export function sharedScheduler(): Scheduler {
  scheduler ??= createBrowserScheduler();
  return scheduler;
}
