/*
 * Checks how a session changes its model: with a chat too long for the new one, after a pause, and
 * during a turn. Sessions are created through the client, but their logs are taken from the
 * service's state, so a test can set fields directly and see what the calls did. Where the agent
 * works, a test starts to listen before it makes the call that sets the agent going.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import type { SessionLog } from '../sessionLog.ts';
import { heard } from '../testing/agentBench.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;

beforeAll(async () => {
  service = await startLocalService({ pace: 0 });
  client = await createTestClient(service);
});
afterAll(() => service.close());

async function createSession(fields: object = {}): Promise<SessionLog> {
  const { session_id } = await client.call('session.CreateSession', {
    model: 'claude-opus-5-5',
    credential_source: 'gateway_issued',
  });
  const log = service.state.sessions.get(session_id)!;
  // Written past the handlers, which is how a test gets a long or busy chat without playing one.
  log.update(fields);
  return log;
}

/** Sends a message and waits until the agent is done with it. */
async function play({ session }: SessionLog, text: string): Promise<void> {
  const { session_id } = session;
  const log = service.state.sessions.get(session_id)!;
  // A pause ends the wait too, since a turn that hits a limit doesn't become idle.
  const isDone = heard(log, () => log.session.state === 'idle' || log.session.state === 'paused');
  // The text doubles as the id, so it mustn't start with a prefix that the service reserves.
  await client.call('session.SendMessage', { session_id, clientMsgId: text, text });
  await isDone;
}

it('makes a long chat shorter for a small model, once the user agrees', async () => {
  const log = await createSession({ context_tokens: 170_000, reasoning_effort: 'max' });
  const { session_id } = log.session;
  const target = { session_id, model: 'claude-sonnet-5-5', credential_source: 'gateway_issued' };

  // 170,000 tokens are more than 0.8 of the window, which is 160,000, so the chat has to be made
  // shorter. The effort `max` isn't among those of the new model, so another takes its place.
  expect(await client.call('session.PreviewSwitchModel', target)).toEqual({
    compact_needed: true,
    effective_effort: 'medium',
    used_tokens: 170_000,
    target_context_window: 200_000,
  });
  // The need to shorten is a conflict until the call confirms it, and the session stays on its old
  // model.
  await expect(client.call('session.SwitchModel', target)).rejects.toMatchObject({ status: 409 });
  await client.call('session.SwitchModel', { ...target, confirm_compact: true });

  // The summary counts as a tenth of the 170,000 tokens.
  expect(log.session).toMatchObject({ model: 'claude-sonnet-5-5', context_tokens: 17_000 });
  expect(log.events.at(-1)?.payload).toMatchObject({
    status: 'model_switched',
    model_switch: { to: { model: 'claude-sonnet-5-5', src: 'gateway_issued' }, compacted: true },
  });
});

it('goes on with a task that its subscription stopped, on another account', async () => {
  const log = await createSession();
  await play(log, '#limit');
  expect(log.session).toMatchObject({
    state: 'paused',
    pause_reason: 'quota_exhausted',
    pause_detail: { window: 'five_hour', resets_at: expect.stringMatching(/^\d{4}-.+Z$/) },
  });

  const { session_id } = log.session;
  const isWorking = heard(log, () => log.session.state === 'running');
  // The switch itself already sets the paused session to idle. Waiting for `running` first makes
  // sure that the idle heard here is the end of the resumed turn.
  const isDone = isWorking.then(() => heard(log, () => log.session.state === 'idle'));
  await client.call('session.SwitchModel', {
    session_id,
    model: 'claude-opus-5-5',
    credential_source: 'user_subscription',
    subscription_provider: 'claude',
    subscription_account_id: 'sa_studio',
    resume_paused: true,
  });
  await isDone;
  // The account's id has become the session's `source_ref`, and the pause is cleared.
  expect(log.session).toMatchObject({ source_ref: 'sa_studio', pause_reason: undefined });
});

it('refuses a switch while a turn runs', async () => {
  const log = await createSession({ state: 'running' });
  const { session_id } = log.session;
  const target = { session_id, model: 'claude-haiku-5-5', credential_source: 'gateway_issued' };
  // A busy session is refused before the new model is looked at.
  await expect(client.call('session.SwitchModel', target)).rejects.toMatchObject({
    body: { code: 'CONFLICT', details: { reason: 'turn_in_progress' } },
  });
});
