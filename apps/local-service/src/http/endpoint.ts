import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';

/** Answers the requests it knows; the others it leaves to the next endpoint. */
export type Endpoint = (
  request: Request,
  url: URL,
) => Response | undefined | Promise<Response | undefined>;

/** Thrown in place of an answer: the connection breaks, as in a network failure. */
export class ConnectionCut extends Error {
  override name = 'ConnectionCut';
}

/** Node's request for an address as a web request. */
export function requestOf(message: IncomingMessage, path: string): Request {
  const hasBody = message.method !== 'GET' && message.method !== 'HEAD';
  return new Request(`http://${message.headers.host}${path}`, {
    method: message.method,
    headers: headersOf(message),
    ...(hasBody && { body: message as unknown as ReadableStream, duplex: 'half' }),
  });
}

export function headersOf({ headersDistinct }: IncomingMessage): Headers {
  const pairs = Object.entries(headersDistinct).flatMap(([name, values = []]) =>
    values.map((value): [string, string] => [name, value]),
  );
  return new Headers(pairs);
}

export async function send(answer: Response, response: ServerResponse): Promise<void> {
  response.statusCode = answer.status;
  response.setHeaders(answer.headers);
  if (!answer.body) return void response.end();
  await pipeline(answer.body, response).catch((error: NodeJS.ErrnoException) => {
    // The client has gone before the end. Nobody is left to be told.
    if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
  });
}

export function redirectTo(location: string): Response {
  return new Response(null, { status: 302, headers: { location } });
}
