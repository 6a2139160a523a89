import { randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream, existsSync, globSync, rmSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ServiceState } from '../state.ts';
import type { Endpoint } from './endpoint.ts';

/** A file that somebody may put, and fetch, at an address that nobody can guess. */
interface Upload {
  name: string;
  content_type: string;
  /** As its sender has declared it. Nothing else is taken then. */
  size?: number;
  /** When its address stops giving it away, in milliseconds; never when absent. */
  open_until?: number;
}

export interface UploadsOptions {
  state: ServiceState;
  folder: string;
}

const PREFIX = '/uploads/';

/** Keeps uploaded files, in place of a blob store with signed addresses. */
export function createUploads({ state, folder }: UploadsOptions) {
  const uploads = state.table<Upload>('uploads');
  // What was coming in or going away when the last service was killed.
  for (const file of globSync('*', { cwd: folder })) {
    if (!uploads.has(file)) rmSync(path.join(folder, file));
  }

  /** Returns the id, which is also the last part of the address. */
  function expect(upload: Upload): string {
    const id = randomBytes(24).toString('base64url');
    uploads.set(id, upload);
    return id;
  }

  async function receive(id: string, body: Request['body']): Promise<Response> {
    const { size = Infinity } = uploads.get(id) ?? {};
    await mkdir(folder, { recursive: true });
    const part = path.join(folder, `${id}.${randomBytes(4).toString('hex')}.part`);
    let received = 0;
    try {
      await pipeline(
        body ?? Readable.from([]),
        // Reads all of it, so that the sender hears the answer, but keeps no more than was declared.
        async function* (pieces: AsyncIterable<Uint8Array>) {
          for await (const piece of pieces) {
            received += piece.length;
            if (received <= size) yield piece;
          }
        },
        createWriteStream(part),
      );
      if (size !== Infinity && received !== size) return new Response(null, { status: 400 });
      await rename(part, path.join(folder, id));
    } finally {
      // The connection may break in the middle.
      await rm(part, { force: true });
    }
    return new Response(null, { status: 200 });
  }

  /** For a file that the service made itself. */
  async function keep(upload: Upload, bytes: Uint8Array<ArrayBuffer>): Promise<string> {
    const id = expect(upload);
    await receive(id, new Blob([bytes]).stream());
    return id;
  }

  function send(id: string, upload: Upload): Response | undefined {
    const { name, content_type, open_until = Infinity } = upload;
    const file = path.join(folder, id);
    if (!existsSync(file) || open_until <= state.now()) return undefined;
    return new Response(Readable.toWeb(createReadStream(file)) as ReadableStream, {
      headers: {
        'content-type': content_type,
        'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
        // What users upload must not run as a page of the service.
        'content-security-policy': "sandbox; default-src 'none'",
        'x-content-type-options': 'nosniff',
      },
    });
  }

  const endpoint: Endpoint = (request, { pathname }) => {
    const id = pathname.slice(PREFIX.length);
    const upload = pathname.startsWith(PREFIX) ? uploads.get(id) : undefined;
    if (!upload) return undefined;
    if (request.method === 'PUT') return receive(id, request.body);
    return request.method === 'GET' ? send(id, upload) : undefined;
  };

  async function remove(id: string): Promise<void> {
    uploads.delete(id);
    await rm(path.join(folder, id), { force: true });
  }

  function openUntil(id: string, open_until: number): void {
    const upload = uploads.get(id);
    if (upload) uploads.set(id, { ...upload, open_until });
  }

  return {
    expect,
    keep,
    openUntil,
    remove,
    /** Where the bytes are, once somebody has sent them. */
    fileOf: (id: string) => path.join(folder, id),
    addressOf: (origin: string, id: string) => `${origin}${PREFIX}${id}`,
    endpoint,
  };
}

export type Uploads = ReturnType<typeof createUploads>;
