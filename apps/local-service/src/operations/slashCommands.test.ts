/*
 * Checks which slash commands a session, a new task and a stranger are offered, against one
 * service filled with samples. The tests only read, so they can share that service and its client.
 * Each expectation is a triple of source, text to insert and reason for being unavailable, which
 * shows apart a command that is listed but blocked and one that isn't listed.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ListSlashCommandsResponse } from '@qd/contracts/slashCommand.ts';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService({ withSamples: true });
  client = await createTestClient(service);
});
afterAll(() => service.close());

async function listCommands(place: Record<string, unknown>) {
  const { commands } = (await client.call('session.ListSlashCommands', {
    lang: 'zh',
    ...place,
  })) as ListSlashCommandsResponse;
  // The finder gives undefined for a command that isn't in the list, and a triple, perhaps with
  // undefined inside, for one that is.
  return (wanted: string) => {
    const found = commands.find(({ name }) => name === wanted);
    return found && [found.source, found.insert_text, found.unavailable_reason];
  };
}

it('offers a session what its agent, project and computer know', async () => {
  const inShop = await listCommands({ session_id: 's_orders' });
  const wanted = ['compact', 'translate', 'test-orders', 'scan-receipts', 'calendar', 'deploy'];
  // `scan-receipts` stays listed with its reason because the session runs on another machine,
  // while `deploy` isn't offered here at all. `calendar` has a text to insert because a session
  // exists.
  expect(wanted.map(inShop)).toEqual([
    ['builtin', '/compact ', undefined],
    ['cloud', '/translate ', undefined],
    ['project', '/test-orders ', undefined],
    ['exec_machine', '/scan-receipts ', 'machine_item_not_local_exec'],
    ['cloud', '/calendar ', undefined],
    undefined,
  ]);
});

it('offers a new task what its choices allow', async () => {
  const { workspace_id } = await client.call('workspace.Get');
  const forTask = await listCommands({
    workspace_id,
    harness: 'codex',
    exec_machine_id: 'm_mac_studio',
  });
  // The choice of `codex` blocks `translate`, and the chosen machine frees `scan-receipts`. No
  // project is named, so `test-orders` drops out of the list.
  expect(['translate', 'scan-receipts', 'calendar', 'test-orders'].map(forTask)).toEqual([
    ['cloud', '/translate ', 'harness_unsupported'],
    ['exec_machine', '/scan-receipts ', undefined],
    // Its commands show once the session runs.
    ['cloud', undefined, undefined],
    undefined,
  ]);
});

it('tells nobody else', async () => {
  const other = await createTestClient(service, { email: 'other@example.com' });
  const { workspace_id } = await client.call('workspace.Get');
  // The empty place matters too: naming no workspace must end in the same 404 as naming somebody
  // else's.
  for (const place of [{ workspace_id }, { session_id: 's_orders' }, {}]) {
    await expect(other.call('session.ListSlashCommands', place)).rejects.toMatchObject({
      status: 404,
    });
  }
});
