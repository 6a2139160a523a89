import type { FrameHandle, IdleHandle, Scheduler, TimerHandle } from '@qd/core/runtime.ts';

/** The page's clock and timers. Where frames or idle callbacks are missing, timers stand in. */
export function createBrowserScheduler(): Scheduler {
  const hasFrames = typeof requestAnimationFrame === 'function';
  const hasIdle = typeof requestIdleCallback === 'function';
  const cancelTimer = (handle: unknown) => clearTimeout(handle as number);

  return {
    now: () => performance.now(),
    setTimeout: (run, delayMs) => setTimeout(run, delayMs) as unknown as TimerHandle,
    clearTimeout: cancelTimer,
    frame: (run) =>
      (hasFrames
        ? requestAnimationFrame(() => run())
        : setTimeout(run, 16)) as unknown as FrameHandle,
    cancelFrame: (handle) =>
      hasFrames ? cancelAnimationFrame(handle as unknown as number) : cancelTimer(handle),
    idle: (run, timeoutMs) =>
      (hasIdle
        ? requestIdleCallback(() => run(), { timeout: timeoutMs })
        : setTimeout(run, 0)) as unknown as IdleHandle,
    cancelIdle: (handle) =>
      hasIdle ? cancelIdleCallback(handle as unknown as number) : cancelTimer(handle),
  };
}
