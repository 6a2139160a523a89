import type { HttpResponse } from '../runtime.ts';
import { ApiError, toApiError, UNREADABLE_RESPONSE_MSG } from './errors.ts';

/** The parsed body of an answer, an empty record for an empty one. Fails with what the service refuses. */
export function readAnswer({ status, headers }: HttpResponse, text: string): unknown {
  const body = parseBody(text);
  if (status < 200 || status > 299) throw toApiError(status, body, retryAfterOf(headers));
  if (body === undefined) {
    const msg = UNREADABLE_RESPONSE_MSG;
    throw new ApiError('INTERNAL', msg.zh, status, undefined, undefined, msg);
  }
  return body;
}

/** Undefined when the text is no JSON, such as a proxy's page. */
function parseBody(text: string): unknown {
  if (text === '') return {};
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** In seconds. The header may also hold a date, which doesn't count. */
function retryAfterOf(headers: Record<string, string>): number | undefined {
  const value = header(headers, 'Retry-After')?.trim() ?? '';
  return /^\d+$/.test(value) && Number(value) > 0 ? Number(value) : undefined;
}

/** A header's value, whatever the letter case of its name. */
function header(headers: Record<string, string>, name: string): string | undefined {
  const wanted = name.toLowerCase();
  return Object.entries(headers).find(([other]) => other.toLowerCase() === wanted)?.[1];
}
