import type { Scheduler } from './runtime.ts';

/** Settles like the work, or fails with `timeoutError()` when the work takes too long. */
export function withTimeout<Result>(
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>,
  work: Result | PromiseLike<Result>,
  timeoutMs: number,
  timeoutError: () => Error,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = scheduler.setTimeout(() => reject(timeoutError()), timeoutMs);
    const settle = <Value>(settleWith: (value: Value) => void) => {
      return (value: Value) => {
        scheduler.clearTimeout(timer);
        settleWith(value);
      };
    };
    Promise.resolve(work).then(settle(resolve), settle(reject));
  });
}
