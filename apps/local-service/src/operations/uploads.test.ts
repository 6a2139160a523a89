/*
 * Tests uploads and the serving of updates over real HTTP, with a service that keeps its data in a
 * temporary folder. The attachment tests ask for an upload address, PUT to it and read back from
 * the same address. The updates test writes a file into the service's folder and checks what can
 * be reached around it.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let folder: string;
let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'uploads-'));
  service = await startLocalService({ folder });
  client = await createTestClient(service);
});
// The service closes before its folder goes, so that it isn't still using files that are being
// removed.
afterAll(async () => {
  await service.close();
  await rm(folder, { recursive: true });
});

describe('an attachment', () => {
  it('is taken only as long as it was declared', async () => {
    const { session_id } = await client.call('session.CreateSession');
    const file = { session_id, size: 5 };
    const { upload_url } = await client.call('session.CreateAttachmentUpload', file);
    const put = async (body: string) => (await fetch(upload_url, { method: 'PUT', body })).status;
    // The declared size is 5 bytes; these bodies have 4 and 6, one too short and one too long.
    expect([await put('four'), await put('longer')]).toEqual([400, 400]);
    // Refused bodies leave nothing to download, and the address still takes the right one
    // afterwards.
    expect((await fetch(upload_url)).status).toBe(404);
    expect(await put('whole')).toBe(200);
    expect(await (await fetch(upload_url)).text()).toBe('whole');
  });

  it('that says no more than its type is what that tells', async () => {
    const { session_id } = await client.call('session.CreateSession');
    // Neither name, kind nor size is given: the kind follows from `image/`, and the name joins the
    // kind and the type's extension into `image.png`.
    const picture = { session_id, content_type: 'image/png' };
    const { upload_url, kind } = await client.call('session.CreateAttachmentUpload', picture);
    await fetch(upload_url, { method: 'PUT', body: 'png' });
    const { headers } = await fetch(upload_url);
    expect([kind, headers.get('content-disposition')]).toEqual([
      'image',
      "attachment; filename*=UTF-8''image.png",
    ]);
  });
});

it('serves the updates of each channel, and nothing beside them', async () => {
  // Written while the service already runs, so updates have to be found at the time of the
  // request.
  await mkdir(path.join(folder, 'updates/beta'), { recursive: true });
  await writeFile(path.join(folder, 'updates/beta/latest.json'), '{"version":"0.1.1"}');
  const get = (address: string) => fetch(`${service.url}/updates/${address}`);
  expect(await (await get('beta/latest.json')).json()).toEqual({ version: '0.1.1' });
  // A folder, a file that doesn't exist, and an encoded `../../state.json`, which would climb from
  // `updates/beta` to the service's own folder.
  for (const address of ['beta', 'beta/next.json', 'beta/%2e%2e%2f%2e%2e%2fstate.json']) {
    expect((await get(address)).status).toBe(404);
  }
});
