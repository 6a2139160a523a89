import { HttpAbortError, type AbortSignalLike } from './runtime.ts';

/** Settles like the work, or fails with `HttpAbortError` as soon as the signal aborts. */
export function abortable<Result>(
  work: Promise<Result>,
  signal: AbortSignalLike | undefined,
): Promise<Result> {
  if (!signal) return work;

  return new Promise((resolve, reject) => {
    const abort = () => reject(new HttpAbortError());
    if (signal.aborted) abort();
    else signal.addEventListener('abort', abort);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}
