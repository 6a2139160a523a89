import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { lookup } from 'mime-types';
import type { Endpoint } from './endpoint.ts';

/** A channel and one of its files. Neither can lead out of its folder. */
const ADDRESS = /^\/updates\/(\w[\w-]*)\/(\w[\w.+-]*)$/;

/** Serves the app's updates as they lie in a folder. Who put them there has signed them. */
export function createUpdateFeed(folder: string): Endpoint {
  return async (request, { pathname }) => {
    const [, channel, name] = ADDRESS.exec(pathname) ?? [];
    if (request.method !== 'GET' || !channel || !name) return undefined;
    const file = path.join(folder, channel, name);
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile()) return undefined;
    return new Response(Readable.toWeb(createReadStream(file)) as ReadableStream, {
      headers: {
        'content-type': lookup(name) || 'application/octet-stream',
        'content-length': String(found.size),
        'cache-control': 'no-cache',
      },
    });
  };
}
