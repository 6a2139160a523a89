import { pageFetch, type Fetch } from '@qd/browser/http.ts';

const HEALTH_TIMEOUT_MS = 3_000;

/** Asks whether the service answers at all, which tells a dead socket from a dead network. */
export function createHostCheck(
  apiBase: string,
  fetchImpl: Fetch = pageFetch,
): () => Promise<boolean> {
  return async () => {
    try {
      const { status } = await fetchImpl(`${apiBase}/healthz`, {
        cache: 'no-store',
        credentials: 'omit',
        signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS),
      });
      return status < 500;
    } catch {
      return false;
    }
  };
}
