import { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { redirectTo, type Endpoint } from './endpoint.ts';

/** Answers that a proxy can spoil: tests fetch them through the desktop host. */
const TRIALS: Record<string, (request: Request) => Response> = {
  echo: ({ headers }) => Response.json(Object.fromEntries(headers)),
  slow: () => new Response(Readable.toWeb(Readable.from(slowText())) as ReadableStream),
  empty: () => new Response(null, { status: 204 }),
  redirect: () => redirectTo('/healthz'),
  cookie: () => Response.json({}, { headers: { 'set-cookie': 'trial=1; Path=/' } }),
  policy: () => Response.json({}, { headers: { 'content-security-policy': 'default-src *' } }),
};

const PREFIX = '/dev/v1/trials/';

export const proxyTrials: Endpoint = (request, { pathname }) => {
  const name = pathname.slice(PREFIX.length);
  if (!pathname.startsWith(PREFIX) || !Object.hasOwn(TRIALS, name)) return undefined;
  return TRIALS[name]?.(request);
};

async function* slowText(): AsyncGenerator<Uint8Array> {
  for (const text of ['one ', 'two ', 'three']) {
    yield new TextEncoder().encode(text);
    await sleep(100);
  }
}
