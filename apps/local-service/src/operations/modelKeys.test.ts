/*
 * Checks how a user's own keys are added, changed, removed and used to list a vendor's models, and
 * what is kept of them. Most tests share one service and client, so keys added in one are still
 * there in the next. The test about files starts a service with its own folder, and the test about
 * the limit signs in a new user whose list starts empty.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { ModelConfig } from '@qd/contracts/models.ts';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import { textOfFiles } from '../testing/textOfFiles.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService();
  client = await createTestClient(service);
});
afterAll(() => service.close());

/**
 * Its middle, `typed-and`, is what the search through the files looks for. The mask shows the ends
 * alone.
 */
const api_key = 'sk-typed-and-kept-nowhere';
const base_url = 'https://api.openai.example/v1';
const fields = { api_key, base_url, models: ['gpt-6.1-luna'] };
const keysOf = async (of = client) =>
  ((await of.call('account.GetModelConfig')) as ModelConfig).byoks ?? [];
/**
 * Names only the parts of the error that matter to a test, and lets the body hold more.
 */
const refused = (body: object) => ({ body: expect.objectContaining(body) });

it('keeps of a key only what may be shown, also in its files', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'keys-'));
  const keeping = await startLocalService({ folder });
  const user = await createTestClient(keeping);
  const { byok_id, masked_key } = await user.call('account.AddByok', fields);
  // The first three characters and the last four are shown.
  expect(masked_key).toBe('sk-…here');
  // The key is sent again through the two other calls that take one, so their traces would be
  // found too.
  await user.call('account.UpdateByok', { byok_id, api_key: `${api_key}-2` });
  await user.call('account.ListByokVendorModels', { api_key, base_url });
  // The files are read after the close, so what is written while closing is searched as well.
  await keeping.close();
  const text = textOfFiles(folder);
  rmSync(folder, { recursive: true });
  // Shows that the files do hold this key's entry. Without it, the next check would also pass on
  // an empty folder.
  expect(text).toContain(byok_id);
  expect(text).not.toContain('typed-and');
});

it('changes the fields that it is given, and clears those that come empty', async () => {
  const key = await client.call('account.AddByok', { ...fields, label: 'Work', vendor: 'openai' });
  const { byok_id } = key;
  const changed = await client.call('account.UpdateByok', {
    ...{ byok_id, label: '', base_url: 'https://192.168.1.4/v1' },
  });
  // The emptied label has to be gone, so the expected key is the old one without it.
  const { label: _label, ...rest } = key;
  // The new address starts with `192.168.`, which marks it as private.
  expect(changed).toEqual({ ...rest, base_url: 'https://192.168.1.4/v1', base_url_private: true });
  expect(await keysOf()).toContainEqual(changed);
  await client.call('account.RemoveByok', { byok_id });
  expect(await keysOf()).not.toContainEqual(changed);
});

it('sends a stored key to its own address alone', async () => {
  const { byok_id } = await client.call('account.AddByok', fields);
  const list = (address: string) =>
    client.call('account.ListByokVendorModels', { byok_id, base_url: address });
  // Capitals and a closing slash don't make it another address, so the stored key may be used.
  expect((await list(`${base_url.toUpperCase()}/`)).models).toHaveLength(12);
  await expect(list('https://elsewhere.example/v1')).rejects.toMatchObject(
    refused({ code: 'INVALID_ARGUMENT' }),
  );
});

it.each([
  { why: 'a gateway has many', address: 'https://gateway.example.com/v1', count: 1200 },
  { why: 'some have none', address: 'https://empty.example.com/v1', count: 0 },
])('lists what an address offers: $why', async ({ address, count }) => {
  const { models } = await client.call('account.ListByokVendorModels', {
    ...{ api_key, base_url: address },
  });
  // Counting distinct names shows that the long list repeats none.
  expect(new Set(models).size).toBe(count);
});

it('takes ten keys and no eleventh, and no address that isn’t one', async () => {
  const newcomer = await createTestClient(service, { email: 'keys@example.com' });
  const add = (more = {}) => newcomer.call('account.AddByok', { ...fields, ...more });
  // Braces mean a template that nobody filled in.
  await expect(add({ base_url: 'https://{resource}.example.com' })).rejects.toMatchObject(
    refused({ code: 'INVALID_ARGUMENT', message: 'The base URL has to be a full https address.' }),
  );
  // One after the other, so each call counts the keys before it.
  for (let count = 0; count < 10; count += 1) await add();
  await expect(add()).rejects.toMatchObject(refused({ code: 'LIMIT_EXCEEDED' }));
  // The refused calls left nothing behind.
  expect(await keysOf(newcomer)).toHaveLength(10);
});

it('marks the plan’s own key as changed until it is reset', async () => {
  const update = (change: object) =>
    client.call('account.UpdateByok', { byok_id: 'byok_plus', ...change });
  // The plan's key has to come first in the list. Added keys go to the end, so those of earlier
  // tests don't displace it.
  const before = (await keysOf())[0]?.models;
  expect(await update({ models: ['gpt-5.5-mini'] })).toMatchObject({ models_customized: true });
  expect(await update({ reset_models: true })).toMatchObject({
    ...{ models: before, models_customized: false },
  });
  // The models of the plan's key may change, but not the key itself.
  await expect(update({ api_key })).rejects.toMatchObject(refused({ code: 'FORBIDDEN' }));
});
