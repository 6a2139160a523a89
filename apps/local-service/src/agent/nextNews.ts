import type { SessionLog } from '../sessionLog.ts';

/** Resolves when the session has stored or changed something, and rejects when the signal aborts. */
export function nextNews(log: SessionLog, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const unsubscribe = log.subscribe(({ stream }) => stream !== 'ephemeral' && resolve());
  const abort = () => reject(signal.reason);
  signal.addEventListener('abort', abort);
  return promise.finally(() => {
    unsubscribe();
    signal.removeEventListener('abort', abort);
  });
}
