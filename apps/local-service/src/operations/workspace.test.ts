/*
 * Calls one local service through a test client to check that workspace settings change field by
 * field and that admin access follows later. The tests share the service, its data and a clock
 * that `aheadMs` moves forward, so what one test changes is still there for the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
let aheadMs = 0;
beforeAll(async () => {
  service = await startLocalService({ now: () => Date.now() + aheadMs });
  client = await createTestClient(service);
});
afterAll(() => service.close());

it('changes the settings that it is given, and no others', async () => {
  const { workspace_id } = await client.call('workspace.Get');
  const change = (settings: object) =>
    client.call('workspace.UpdateSettings', { workspace_id, settings });

  // Two separate calls show that the second leaves the first one's field alone.
  await change({ auto_archive_days: 30 });
  await change({ name: ' Qingshan Tea ' });
  await expect(change({ name: ' ' })).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
  expect(await client.call('workspace.Get')).toMatchObject({
    name: 'Qingshan Tea',
    owner_user_id: client.userId,
    settings: { auto_archive_days: 30, vm_admin_enabled: true },
  });
});

it('takes over admin access with the server’s next report', async () => {
  const { workspace_id } = await client.call('workspace.Get');
  const reported = async () =>
    (await client.call('lifecycle.GetEnvironment', { workspace_id })).vm_admin_state;
  const settings = { vm_admin_enabled: false };
  await client.call('workspace.UpdateSettings', { workspace_id, settings });
  // The report is due three seconds after the change, so the server still gives its old state.
  expect(await reported()).toBe('on');
  aheadMs += 3_000;
  expect(await reported()).toBe('off');
});
