import { ServiceError } from '../operation.ts';

/** Files have their own address, so what else is sent is short. */
const MAX_BYTES = 8 * 1024 * 1024;
/** Far more than any request has, and far less than what can't be written down again. */
const MAX_DEPTH = 64;

/** The fields of a request's body, none when it is empty. Reads no more of it than is allowed. */
export async function readJsonBody(request: Request): Promise<Record<string, unknown>> {
  const body = parse((await readText(request)) || '{}');
  if (typeof body !== 'object' || body === null || Array.isArray(body) || isDeep(body, MAX_DEPTH)) {
    throw new ServiceError('INVALID_ARGUMENT');
  }
  return body as Record<string, unknown>;
}

async function readText({ headers, body }: Request): Promise<string> {
  if (Number(headers.get('content-length')) > MAX_BYTES) throw tooLarge();
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Ending the stream would cut the connection before the refusal is sent.
  const reader = body?.getReader();
  for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
    size += part.value.length;
    if (size > MAX_BYTES) throw tooLarge();
    chunks.push(part.value);
  }
  return Buffer.concat(chunks).toString();
}

function tooLarge(): ServiceError {
  return new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'body_too_large' });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'not_json' });
  }
}

function isDeep(value: unknown, maxDepth: number): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return maxDepth === 0 || Object.values(value).some((item) => isDeep(item, maxDepth - 1));
}
