import type { FrameHandle, IdleHandle, Scheduler, TimerHandle } from '@qd/core/runtime.ts';

/** The page's clock and timers. Where frames or idle callbacks are missing, timers stand in. */
export function createBrowserScheduler(): Scheduler {
  const frames = typeof requestAnimationFrame === 'function' ? createFrames() : undefined;
  const hasIdle = typeof requestIdleCallback === 'function';
  const cancelTimer = (handle: unknown) => clearTimeout(handle as number);

  return {
    now: () => performance.now(),
    setTimeout: (run, delayMs) => setTimeout(run, delayMs) as unknown as TimerHandle,
    clearTimeout: cancelTimer,
    frame: frames?.request ?? ((run) => setTimeout(run, 16) as unknown as FrameHandle),
    cancelFrame: frames?.cancel ?? cancelTimer,
    idle: (run, timeoutMs) =>
      (hasIdle
        ? requestIdleCallback(() => run(), { timeout: timeoutMs })
        : setTimeout(run, 0)) as unknown as IdleHandle,
    cancelIdle: (handle) =>
      hasIdle ? cancelIdleCallback(handle as unknown as number) : cancelTimer(handle),
  };
}

/**
 * Display frames, in each of which all that waits runs in one go. In calls of their own, each would have
 * the page drawn, and maybe laid out, before the next.
 */
function createFrames(): { request: Scheduler['frame']; cancel: Scheduler['cancelFrame'] } {
  let waiting = new Map<unknown, () => void>();
  let running = waiting;
  let isRequested = false;

  function runAll(): void {
    isRequested = false;
    running = waiting;
    waiting = new Map();
    for (const [handle, run] of running) {
      running.delete(handle);
      try {
        run();
      } catch (error) {
        reportError(error);
      }
    }
  }

  return {
    request(run) {
      const handle = {} as FrameHandle;
      if (!isRequested) requestAnimationFrame(runAll);
      isRequested = true;
      waiting.set(handle, run);
      return handle;
    },
    cancel(handle) {
      waiting.delete(handle);
      running.delete(handle);
    },
  };
}
