import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { Session } from '@qd/contracts/session.ts';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService();
  client = await createTestClient(service);
});
afterAll(() => service.close());

async function createSession(fields: Partial<Session> = {}): Promise<string> {
  const { session_id } = await client.call('session.CreateSession', { model: 'claude-opus-5-5' });
  service.switches.updateSession({ session_id, fields });
  return session_id;
}

describe('a session’s permission', () => {
  const full = { permission_mode: 'full', confirm_full_access: true };

  it('changes at once, full access only when it is confirmed', async () => {
    const session_id = await createSession();
    const change = (params: object) =>
      client.call('session.SetPermissionMode', { session_id, ...params });
    expect(await change({ permission_mode: 'auto' })).toMatchObject({ permission_mode: 'auto' });
    await expect(change({ permission_mode: 'full' })).rejects.toMatchObject({
      body: { code: 'INVALID_ARGUMENT', details: { field: 'confirm_full_access' } },
    });
    await change(full);
    expect(await client.call('session.GetSession', { session_id })).toMatchObject({
      permission_mode: 'full',
    });
  });

  it('is known to the computer that runs the session, which asks its user about it', async () => {
    const local = { run_location: 'local', ...full };
    const { session_id } = await client.call('session.CreateSession', local);
    const mode = async () =>
      (await client.call('session.GetSession', { session_id })).local_permission_mode;
    expect(await mode()).toBe('full');
    service.switches.updateSession({ session_id, fields: { control_side: 'local' } });
    await client.call('session.SetPermissionMode', { session_id, permission_mode: 'ask' });
    expect(await mode()).toBe('ask');
  });

  it.each<[Partial<Session>, string]>([
    [{ permission_cap: 'auto' }, 'FORBIDDEN'],
    [{ origin: 'assistant' }, 'FORBIDDEN'],
    [{ kind: 'system_repair' }, 'FORBIDDEN'],
    [{ state: 'archived' }, 'CONFLICT'],
  ])('stays as it is with %o', async (fields, code) => {
    const session_id = await createSession(fields);
    await expect(
      client.call('session.SetPermissionMode', { session_id, ...full }),
    ).rejects.toMatchObject({ body: { code } });
  });
});

describe('Ultracode', () => {
  it.each<[Partial<Session>, string]>([
    [{ harness: 'codex' }, 'not_claude_code'],
    [{ model: undefined }, 'model_not_selected'],
    [{ credential_source: 'elsewhere' }, 'source_not_eligible'],
    [{ model: 'claude-haiku-5-5' }, 'model_efforts_unknown'],
    [{ model: 'claude-sonnet-5-5' }, 'no_xhigh'],
  ])('is refused with %o, and says why', async (fields, cause) => {
    const session_id = await createSession({ credential_source: 'gateway_issued', ...fields });
    const turn = (enabled: boolean) => client.call('session.SetUltracode', { session_id, enabled });
    await expect(turn(true)).rejects.toMatchObject({
      body: { code: 'INVALID_ARGUMENT', details: { reason: 'ultracode_not_available', cause } },
    });
    // It can always be turned off.
    expect(await turn(false)).toMatchObject({ ultracode: false });
  });

  it('is kept by the session', async () => {
    const session_id = await createSession({ credential_source: 'gateway_issued' });
    await client.call('session.SetUltracode', { session_id, enabled: true });
    expect(await client.call('session.GetSession', { session_id })).toMatchObject({
      ultracode: true,
    });
  });
});
