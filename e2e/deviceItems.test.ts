import { mkdir, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { expect, it, onTestFinished } from 'vitest';
import { makeHome, startProgram } from '../apps/cloud-helper/src/testing/startProgram.ts';

const SECRET = 'hunter2';

/** The program with a skill, a plugin and servers to share, signed in. */
async function start() {
  const { home } = await makeHome();
  const plugin = path.join(home, '.claude/plugins/cache/review');
  const files = {
    '.claude/skills/brewing/SKILL.md': '---\nname: brewing\ndescription: "How hot"\n---\nHot.',
    '.claude/skills/brewing/.env': `TOKEN=${SECRET}`,
    '.claude/plugins/installed_plugins.json': {
      plugins: { 'review@market': [{ installPath: plugin, version: '1.2.0' }] },
    },
    '.claude/plugins/cache/review/hooks/hooks.json': { hooks: {} },
    '.claude/plugins/cache/review/.mcp.json': {
      mcpServers: { notes: { command: 'npx', env: { NOTES_TOKEN: SECRET, LEVEL: 'info' } } },
    },
    '.claude.json': {
      mcpServers: {
        rates: { type: 'http', url: `https://mcp.example.com/rates?key=${SECRET}` },
        stock: { command: 'npx', args: ['stock'], env: { STOCK_TOKEN: SECRET } },
      },
    },
    '.codex/config.toml': `
      model = "large"
      [mcp_servers.tea-notes]
      command = "npx"
      args = ["tea-notes"]
      env_vars = ["NOTES_TOKEN"]
      [mcp_servers.weather]
      url = "https://mcp.example.com/weather"
      bearer_token_env_var = "WEATHER_TOKEN"
      http_headers = { "X-Key" = "${SECRET}" }
    `,
  };
  for (const [place, content] of Object.entries(files)) {
    const file = path.join(home, place);
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, typeof content === 'string' ? content : JSON.stringify(content));
  }
  await symlink(path.join(home, '.claude.json'), path.join(home, '.claude/skills/brewing/more'));

  const service = await startLocalService({ log: () => {}, pace: 0 });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { workspace_id } = await client.call('workspace.Get');
  await client.call('secrets.PutSecret', {
    ...{ scope: 'workspace', scope_id: workspace_id, name: 'SHOP_TOKEN', value: 'x' },
  });
  const program = await startProgram({ home, url: service.url });
  await program.signIn(client.userId, client.token);
  await program.request('devices.register');
  const { deviceId } = await program.request<{ deviceId: string }>('devices.local');
  const { machines } = await client.call('machine.ListMachines');
  const { machine_id } = machines.find(({ device_id }: any) => device_id === deviceId);
  const inventory = async () =>
    (await client.call('plugin.ListInventory', { machine_id })).items as any[];
  return { program, inventory };
}

it('reports of this computer what the user has picked, and nothing once sync is off', async () => {
  const { program, inventory } = await start();
  const { items } = await program.request<{ items: any[] }>('inventory.scan_results');
  const about = { family: 'claude_code', scope: 'user', reported: false };
  expect(items).toMatchObject([
    { ...about, kind: 'skill', name: 'brewing', has_plaintext_secret: false },
    {
      ...about,
      kind: 'plugin',
      name: 'review@market',
      has_hooks: true,
      has_plaintext_secret: true,
    },
    { ...about, kind: 'mcp', name: 'rates', has_plaintext_secret: true },
    { ...about, kind: 'mcp', name: 'stock', has_plaintext_secret: true },
    { ...about, family: 'codex', name: 'tea-notes', has_plaintext_secret: false },
    { ...about, family: 'codex', name: 'weather', has_plaintext_secret: true },
  ]);

  await program.request('inventory.sync_set', { enabled: true });
  expect(await inventory()).toEqual([]);
  const gone = { ...items[0], name: 'gone' };
  const add = [items[0], items[2], gone];
  expect(await program.request('inventory.sync_selected', { add })).toMatchObject({
    skipped: [{ name: 'gone' }],
  });
  const records = await inventory();
  expect(records).toMatchObject([
    { enabled: true, item: { name: 'brewing', description: 'How hot' } },
    { item: { name: 'rates', mcp_summary: { url: 'https://mcp.example.com/rates' } } },
  ]);
  const { item_id } = records[0];
  const off = await program.request('inventory.item_set_enabled', { item_id, enabled: false });
  expect(off).toEqual((await inventory())[0]);
  expect(off).toMatchObject({ item_id, enabled: false });

  await program.request('inventory.sync_set', { enabled: false });
  expect(await inventory()).toEqual([]);
  expect(await program.request('inventory.status')).toEqual({ sync_enabled: false, count: 2 });
});

it('keeps each change of its reports when several are made at once', async () => {
  const { program, inventory } = await start();
  const { items } = await program.request<{ items: any[] }>('inventory.scan_results');
  await program.request('inventory.sync_set', { enabled: true });
  await program.request('inventory.sync_selected', { add: items.slice(0, 3) });
  const turnedOff = (await inventory()).map(({ item_id }) =>
    program.request('inventory.item_set_enabled', { item_id, enabled: false }),
  );
  await Promise.all(turnedOff);
  expect((await inventory()).map(({ enabled }) => enabled)).toEqual([false, false, false]);

  const off = program.request('inventory.sync_set', { enabled: false });
  const late = program.request('inventory.sync_selected', { add: items });
  await expect(late).rejects.toMatchObject({ code: 'CONFLICT' });
  await off;
  expect(await inventory()).toEqual([]);
});

it('shares an item with the workspace only without a secret in clear', async () => {
  const { program, inventory } = await start();
  const { items } = await program.request<{ items: any[] }>('inventory.scan_results');
  await program.request('inventory.sync_set', { enabled: true });
  await program.request('inventory.sync_selected', { add: items });
  const records = await inventory();
  const share = (name: string, options: object = {}) => {
    const { item_id } = records.find(({ item }) => item.name === name);
    return program.request<{ plugin: any }>('inventory.promote', { item_id, ...options });
  };
  const reason = async (call: Promise<unknown>) =>
    call.then(
      () => 'shared',
      ({ code, details }) => details?.reason ?? code,
    );

  expect(await reason(share('rates'))).toBe('plaintext_secret');
  expect(await reason(share('stock'))).toBe('plaintext_secret');
  const unknown = { secret_bindings: { STOCK_TOKEN: 'NO_SUCH' } };
  expect(await reason(share('stock', unknown))).toBe('secret_not_found');
  const { plugin } = await share('stock', { secret_bindings: { STOCK_TOKEN: 'SHOP_TOKEN' } });
  expect(plugin).toMatchObject({
    ...{ kind: 'mcp', name: 'stock', source: 'promoted' },
    mcp: { command: 'npx', args: ['stock'], env: { STOCK_TOKEN: '${SHOP_TOKEN}' } },
  });
  expect(await reason(share('stock', { secret_bindings: { STOCK_TOKEN: 'SHOP_TOKEN' } }))).toBe(
    'plugin_exists',
  );

  expect(await reason(share('review@market'))).toBe('HOOKS_ACK_REQUIRED');
  expect(await reason(share('review@market', { acknowledge_hooks: true }))).toBe(
    'plaintext_secret',
  );
  const bound = { acknowledge_hooks: true, secret_bindings: { NOTES_TOKEN: 'SHOP_TOKEN' } };
  expect((await share('review@market', bound)).plugin).toMatchObject({
    ...{ kind: 'plugin', name: 'review', version: '1.2.0', has_hooks: true },
  });
  await share('brewing');
  expect((await share('tea-notes')).plugin).toMatchObject({
    mcp: { command: 'npx', args: ['tea-notes'], env: { NOTES_TOKEN: '${NOTES_TOKEN}' } },
  });
  expect((await inventory()).map(({ promoted_plugin_id: id }) => id !== undefined)).toEqual([
    ...[true, true, false, true, true, false],
  ]);
});
