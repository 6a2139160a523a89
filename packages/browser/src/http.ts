import {
  HttpAbortError,
  type AbortSignalLike,
  type HttpRequest,
  type HttpTransport,
} from '@qd/core/runtime.ts';
import { hearServiceTime, missServiceTime } from './serviceClock.ts';

export type Fetch = typeof globalThis.fetch;

/** The page's own, to be handed around: called as a member of another object, it would refuse. */
export const pageFetch: Fetch = (url, init) => fetch(url, init);

/** Sends the core's requests with the page's fetch. */
export function createHttpTransport(fetchImpl: Fetch = pageFetch): HttpTransport {
  async function send(request: HttpRequest) {
    const [signal, detach] = toAbortSignal(request.signal);
    try {
      if (signal?.aborted) throw new HttpAbortError();
      const { method, url, headers, body, credentials, keepalive } = request;
      const init = { method, headers, body, credentials, keepalive, signal };
      const response = await fetchImpl(url, init);
      hearServiceTime(response);
      return {
        status: response.status,
        headers: headersToRecord(response.headers),
        text: () => readText(response, request.signal),
      };
    } catch (error) {
      if (request.signal?.aborted) throw new HttpAbortError();
      missServiceTime();
      throw error;
    } finally {
      detach();
    }
  }

  return { send };
}

async function readText(response: Response, signal: AbortSignalLike | undefined): Promise<string> {
  try {
    const text = await response.text();
    if (signal?.aborted) throw new HttpAbortError();
    return text;
  } catch (error) {
    throw signal?.aborted ? new HttpAbortError() : error;
  }
}

/** A native signal that follows the given one, and the function that ends the following. */
function toAbortSignal(
  signal: AbortSignalLike | undefined,
): [signal: AbortSignal | undefined, detach: () => void] {
  if (signal === undefined || signal instanceof AbortSignal) return [signal, () => {}];

  const controller = new AbortController();
  const abort = () => controller.abort();
  if (signal.aborted) abort();
  signal.addEventListener('abort', abort);
  return [controller.signal, () => signal.removeEventListener('abort', abort)];
}

function headersToRecord(headers: Headers): Record<string, string> {
  return Object.fromEntries(headers);
}
