import type { Emit } from '../protocol.ts';

/** Asks the user whether an agent may touch a sensitive place, once. */
export interface Questions {
  /** False also when nobody answers in time. Fails with the signal's reason. */
  ask: (question: { sessionId: string; path: string }, signal: AbortSignal) => Promise<boolean>;
  /** False: the question is no longer open. */
  answer: (id: string, isAllowed: boolean) => boolean;
}

const TIMEOUT_MS = 60_000;

export function createQuestions(emit: Emit): Questions {
  const open = new Map<string, (isAllowed: boolean) => void>();

  return {
    async ask({ sessionId, path }, signal) {
      signal.throwIfAborted();
      const id = crypto.randomUUID();
      const { promise, resolve, reject } = Promise.withResolvers<boolean>();
      const tellExpired = () => emit('local_exec.confirm', { id, expired: true });
      function expire(): void {
        tellExpired();
        resolve(false);
      }
      function abort(): void {
        tellExpired();
        reject(signal.reason as Error);
      }
      open.set(id, resolve);
      const timer = setTimeout(expire, TIMEOUT_MS);
      signal.addEventListener('abort', abort);
      emit('local_exec.confirm', { id, session_id: sessionId, path, timeout_ms: TIMEOUT_MS });
      try {
        return await promise;
      } finally {
        clearTimeout(timer);
        signal.removeEventListener('abort', abort);
        open.delete(id);
      }
    },
    answer(id, isAllowed) {
      const resolve = open.get(id);
      open.delete(id);
      resolve?.(isAllowed);
      return resolve !== undefined;
    },
  };
}
