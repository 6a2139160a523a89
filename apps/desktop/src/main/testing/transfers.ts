import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { afterEach, beforeEach, vi } from 'vitest';
import { createGrants } from '../files/grants.ts';
import type { HelperUserDeps } from '../localServices.ts';

/**
 * Gives each test of a file a folder of its own: the user has shown the app `shown` in it, with
 * `a.txt`, which says "abc". Beside it lies the empty `project`.
 */
export function useTransferFolder() {
  let root: string;
  const at = (name: string): string => path.join(root, name);

  beforeEach(async () => {
    root = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-transfers-')));
    for (const folder of ['project', 'shown']) await mkdir(at(folder));
    await writeFile(at('shown/a.txt'), 'abc');
  });
  afterEach(() => rm(root, { recursive: true }));

  async function start() {
    const shell = createFakeShell({ paths: { home: root, userData: at('data') } });
    const events: unknown[] = [];
    const log: string[] = [];
    const grants = createGrants();
    await grants.grant(at('shown'));
    const kelvanePost = vi.fn<HelperUserDeps['kelvanePost']>();
    const helperRequest = vi.fn<HelperUserDeps['helperRequest']>();
    const deps = {
      shell,
      site: { apiBase: 'https://api.test' },
      log: (line: string) => log.push(line),
      emit: (_channel: string, event: unknown) => events.push(event),
      grants,
      kelvanePost,
      helperRequest,
    } as unknown as HelperUserDeps;
    return { deps, events, log, kelvanePost, helperRequest };
  }

  return { at, start };
}

/** A store for files, which ends with the test. Gives an address of it. */
export async function startStore(
  answer: (request: IncomingMessage, response: ServerResponse) => unknown,
): Promise<string> {
  const server = createServer((request, response) => void answer(request, response));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  stores.push(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/file`;
}

const stores: (() => void)[] = [];
afterEach(() => stores.splice(0).forEach((end) => end()));
