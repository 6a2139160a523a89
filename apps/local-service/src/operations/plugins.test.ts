/*
 * Checks the library of plugins and the inventories of machines over the client's calls, on one
 * service that the tests share. The machines and plugins named here, such as `m_laptop` and
 * `pl_release`, are there from the start. Order matters: `pl_brewing` is deleted midway, while
 * `pl_release` has to survive until the last test tries to delete it as another user.
 */
import type { ListInventoryResponse, Plugin } from '@qd/contracts/plugin.ts';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService();
  client = await createTestClient(service);
});
afterAll(() => service.close());

const list = async (): Promise<Plugin[]> => (await client.call('plugin.ListPlugins')).items;
const inventory = (machine_id: string): Promise<ListInventoryResponse> =>
  client.call('plugin.ListInventory', { machine_id });
/**
 * `more` adds top-level fields such as `enabled`, next to the server's own description in `mcp`.
 */
const save = (name: string, mcp: object, more = {}) =>
  client.call('plugin.SavePlugin', { kind: 'mcp', name, mcp, ...more });

it('changes a server that is saved under its name, and keeps its switch', async () => {
  const server = { transport: 'http', url: 'https://mcp.example.com/tea' };
  const added = await save('tea', server, { enabled: false });
  const headers = { Authorization: 'Bearer ${TEA_TOKEN}' };
  // This save leaves out `enabled`, so the server has to stay switched off instead of falling back
  // to the default for new ones.
  const changed = await save('tea', { ...server, headers });
  expect(changed).toEqual({ ...added, enabled: false, mcp: { ...server, headers } });
  // Exactly one entry of this name shows that the second save replaced the first, under the same
  // `plugin_id`.
  expect((await list()).filter(({ name }) => name === 'tea')).toEqual([changed]);
});

// In the second case `TOKEN` is a proper reference and `API_KEY` is not: a single plain value is
// enough to refuse the whole server.
it.each([
  { transport: 'http', url: 'https://mcp.example.com', headers: { Authorization: 'Bearer abc' } },
  { transport: 'stdio', command: 'npx', env: { TOKEN: '${TOKEN}', API_KEY: 'abc' } },
])('takes no secret in clear: %o', async (mcp) => {
  await expect(save('leak', mcp)).rejects.toMatchObject({
    body: { code: 'INVALID_ARGUMENT', details: { reason: 'plaintext_secret' } },
  });
});

it('shows what a machine reports, and what of it is still shared', async () => {
  const sharedOf = async () =>
    (await inventory('m_laptop')).items!.map(({ promoted_plugin_id }) => promoted_plugin_id);
  expect(await sharedOf()).toEqual(['pl_release', 'pl_brewing', undefined, undefined]);
  // The machine's report doesn't change here. Only the library does, and the second record loses
  // its link because of that.
  await client.call('plugin.DeletePlugin', { plugin_id: 'pl_brewing' });
  expect(await sharedOf()).toEqual(['pl_release', undefined, undefined, undefined]);
});

it('lets the cloud server alone be told to report', async () => {
  const sync = (machine_id: string, enabled: boolean) =>
    client.call('machine.SetInventorySync', { machine_id, enabled });
  // Switching off empties the list of items, yet the machine stays listed with its switch, so a
  // client can offer to turn it on again.
  await sync('m_cloud', false);
  expect(await inventory('m_cloud')).toMatchObject({
    items: [],
    machines: expect.arrayContaining([{ machine_id: 'm_cloud', sync_enabled: false }]),
  });
  await expect(sync('m_laptop', false)).rejects.toMatchObject({ body: { code: 'FORBIDDEN' } });
});

it('keeps one user’s library from another', async () => {
  const stranger = await createTestClient(service, { email: 'new@example.com' });
  await stranger.call('account.GetMe');
  expect(await stranger.call('plugin.ListPlugins')).toEqual({ items: [] });
  // Another user's plugin gives the same answer as one that doesn't exist, so the call doesn't
  // reveal that the id is in use.
  const call = stranger.call('plugin.DeletePlugin', { plugin_id: 'pl_release' });
  await expect(call).rejects.toMatchObject({ body: { code: 'NOT_FOUND' } });
});
