import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import { textOfFiles } from '../testing/textOfFiles.ts';

let service: LocalService;
let client: TestClient;
let scope: { scope: string; scope_id: string };
beforeAll(async () => {
  service = await startLocalService();
  client = await createTestClient(service);
  const { workspace_id } = await client.call('workspace.Get');
  scope = { scope: 'workspace', scope_id: workspace_id };
});
afterAll(() => service.close());

const put = (fields: object) => client.call('secrets.PutSecret', { ...scope, ...fields });

it('replaces by name, and shows no more than a part of a variable', async () => {
  const name = 'API_BASE_URL';
  const secret = await put({ name, value: 'typed-value' });
  expect(secret).toEqual({ ...scope, secret_id: secret.secret_id, name, sensitive: true });
  const variable = await put({ name, value: 'typed-value', sensitive: false });
  expect(variable).toEqual({ ...secret, sensitive: false, masked_value: 'ty••••••••' });
  const { secret_id } = variable;
  const rotated = await client.call('secrets.RotateSecret', { secret_id, value: '1' });
  expect(rotated).toEqual({ ...variable, masked_value: '•' });
  expect(await client.call('secrets.ListSecrets', scope)).toEqual({ secrets: [rotated] });
});

it('refuses a bad name in words, and the values of others', async () => {
  await expect(put({ name: 'api-key', value: 'x' })).rejects.toMatchObject({
    body: { code: 'INVALID_ARGUMENT', message: expect.stringContaining('only letters, numbers') },
  });
  const { secret_id } = await put({ name: 'TOKEN', value: 'x' });
  const stranger = await createTestClient(service, { email: 'new@example.com' });
  for (const call of [
    stranger.call('secrets.RotateSecret', { secret_id, value: 'y' }),
    stranger.call('secrets.DeleteSecret', { secret_id }),
    stranger.call('secrets.PutSecret', { ...scope, name: 'TOKEN', value: 'y' }),
  ]) {
    await expect(call).rejects.toMatchObject({ body: { code: 'NOT_FOUND' } });
  }
});

it('leaves no value behind in its files', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'secrets-'));
  const keeping = await startLocalService({ folder });
  const user = await createTestClient(keeping);
  const { workspace_id } = await user.call('workspace.Get');
  for (const sensitive of [true, false]) {
    const own = {
      scope: 'workspace',
      scope_id: workspace_id,
      name: `KEY_${sensitive}`.toUpperCase(),
    };
    await user.call('secrets.PutSecret', { ...own, value: 'typed-and-gone', sensitive });
  }
  await keeping.close();
  const text = textOfFiles(folder);
  rmSync(folder, { recursive: true });
  expect(text).toContain('KEY_TRUE');
  expect(text).not.toContain('typed-');
});
