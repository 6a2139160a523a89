import { createPageMemory, memoryKey, useRemembered } from '#app/pageMemory.ts';

const retried = createPageMemory<true>();
const recovered = createPageMemory<true>();

/** The user went on after this error. */
export function markRetried(sessionId: string | undefined, rowKey: string): void {
  retried.set(memoryKey(sessionId, rowKey), true);
}

/** The session's last turn went well, so what the user went on after is over. */
export function markRecovered(sessionId: string): void {
  const ofSession = memoryKey(sessionId, '');
  for (const key of retried.keys()) {
    if (key.startsWith(ofSession) && !recovered.get(key)) recovered.set(key, true);
  }
}

export function useIsRecovered(sessionId: string | undefined, rowKey: string): boolean {
  return useRemembered(recovered, memoryKey(sessionId, rowKey)) === true;
}
