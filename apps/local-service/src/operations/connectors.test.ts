/*
 * Tests, through a running service and a client, how tools are switched and accounts disconnected.
 * The service is started once and shared, so what one test changes stays changed for the next.
 * That is why each test reads the current revision before it makes a change that should get past
 * the revision check.
 */
import type { ConnectorAccess, ConnectorTool } from '@qd/contracts/connector.ts';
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

const connector_ref = 'con_github';
const access = (ref = connector_ref): Promise<ConnectorAccess> =>
  client.call('connector.GetConnectorAccess', { connector_ref: ref });
const toolOf = ({ tools }: ConnectorAccess, id: string): ConnectorTool | undefined =>
  tools.find((tool) => tool.id === id);
/**
 * The revision is left to the caller, so that a test can also send an outdated one.
 */
const flip = (tool_id: string, revision: unknown, ref = connector_ref) => {
  const fields = { connector_ref: ref, tool_id, revision, enabled: false };
  return client.call('connector.SetConnectorTool', fields);
};
const refusedFor = (reason: string) => ({ body: { code: 'CONFLICT', details: { reason } } });

it('changes what agents may do, unless that has changed meanwhile', async () => {
  const before = await access();
  const after = await flip('push', before.revision);
  expect(toolOf(before, 'push')).toMatchObject({ enabled: true });
  expect(toolOf(after, 'push')).toMatchObject({ enabled: false });
  expect(await access()).toEqual(after);
  // The first flip has used up this revision. Another tool is named here and is refused all the
  // same, so the revision covers the whole grant and not a single tool.
  await expect(flip('issues', before.revision)).rejects.toMatchObject(
    refusedFor('revision_mismatch'),
  );
});

it.each([
  { why: 'one that comes with every connection', tool: 'repos', reason: 'tool_not_mutable' },
  { why: 'one that the account hasn’t granted', tool: 'members', reason: 'tool_not_mutable' },
  { why: 'one of an expired account', tool: 'push', ref: 'con_github_old', reason: 'needs_reauth' },
])('refuses to switch $why', async ({ tool, ref, reason }) => {
  // A current revision rules out 'revision_mismatch', so the refusal has to come from the tool or
  // the account. Rows without a `ref` fall back to con_github.
  const { revision } = await access(ref);
  await expect(flip(tool, revision, ref)).rejects.toMatchObject(refusedFor(reason));
});

it('disconnects an account for everyone who still shows it', async () => {
  const ref = { connector_ref: 'con_notion' };
  // This relies on con_notion having a revision other than 7. The refusal leaves the account
  // connected for the steps that follow.
  await expect(client.call('connector.Revoke', { ...ref, revision: 7 })).rejects.toMatchObject(
    refusedFor('revision_mismatch'),
  );
  const { revision } = await access('con_notion');
  await client.call('connector.Revoke', { ...ref, revision });
  expect(await access('con_notion')).toMatchObject({ status: 'revoked' });
  // The revision was read before the account was revoked, yet the reason expected is 'revoked'.
  await expect(flip('read', revision, 'con_notion')).rejects.toMatchObject(refusedFor('revoked'));
});
