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

/** Translates between Node's server and an endpoint. Resolves to false when it left the request. */
export async function serveRequest(
  endpoint: Endpoint,
  message: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  const request = requestOf(message);
  try {
    const answer = await endpoint(request, new URL(request.url));
    if (!answer) return false;
    await send(answer, response);
  } catch (error) {
    if (!(error instanceof ConnectionCut)) throw error;
    message.socket.destroy();
  }
  return true;
}

function requestOf(message: IncomingMessage): Request {
  const hasBody = message.method !== 'GET' && message.method !== 'HEAD';
  return new Request(new URL(message.url ?? '/', `http://${message.headers.host ?? 'localhost'}`), {
    method: message.method,
    headers: Object.entries(message.headersDistinct).flatMap(([name, values = []]) =>
      values.map((value): [string, string] => [name, value]),
    ),
    // Read on demand, so that a request left to someone else still has its body.
    ...(hasBody && { body: message as unknown as ReadableStream, duplex: 'half' }),
  });
}

async function send(answer: Response, response: ServerResponse): Promise<void> {
  response.statusCode = answer.status;
  response.setHeaders(answer.headers);
  if (answer.body) await pipeline(answer.body, response);
  else response.end();
}
