import { afterAll, beforeAll, expect, it } from 'vitest';
import { queuedMessages } from '../agent/queues.ts';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService();
  client = await createTestClient(service);
});
afterAll(() => service.close());

async function createSession(): Promise<string> {
  return (await client.call('session.CreateSession')).session_id;
}

it('forks behind the last reply of a completed turn, and nowhere else', async () => {
  const session_id = await createSession();
  const log = service.state.sessions.get(session_id)!;
  log.append('message', { role: 'user', text: 'go' });
  log.append('status', { status: 'turn_started', turn: 1 });
  log.append('message', { role: 'assistant', text: 'first' });
  log.append('message', { role: 'assistant', text: 'last' });
  log.append('message', { role: 'assistant', text: 'inside', parent_tool_use_id: 't' });
  log.append('status', { status: 'turn_completed', turn: 1 });
  log.append('message', { role: 'assistant', text: 'of a turn that still runs' });

  const fork = (up_to_seq?: number) => client.call('session.Fork', { session_id, up_to_seq });
  for (const seq of [1, 3, 5, 6, 7, 99]) {
    await expect(fork(seq)).rejects.toMatchObject({
      body: { code: 'INVALID_ARGUMENT', details: { reason: 'fork_point_invalid' } },
    });
  }
  for (const [fields, reason] of [
    [{ harness: 'deepseek_dsh' }, 'capability_not_available'],
    [{ harness: 'claude_code', fork_supported: false }, 'fork_not_supported_local'],
  ] as const) {
    log.update(fields);
    await expect(fork(4)).rejects.toMatchObject({ body: { details: { reason } } });
  }
  log.update({ fork_supported: undefined });
  const copy = await fork(4);
  const empty = await fork();

  expect(await client.call('session.GetSession', copy)).toMatchObject({
    ...{ parent_session_id: session_id, fork_point_seq: 4, fork_last_seq: 6, last_seq: 6 },
  });
  const { messages } = await client.call('messaging.FetchMessages', copy);
  expect(messages).toEqual(log.events.slice(0, 6).map((event) => ({ ...event, ...copy })));
  expect(await client.call('messaging.FetchMessages', empty)).toMatchObject({ messages: [] });
});

it('hides a deleted session, but tells clients that were away', async () => {
  const session_id = await createSession();
  await client.call('session.Delete', { session_id });

  await expect(client.call('session.GetSession', { session_id })).rejects.toMatchObject({
    status: 404,
  });
  const changes = { include_archived: true, updated_after: '2020-01-01T00:00:00.000Z' };
  const { sessions } = await client.call('session.ListRecentSessions', changes);
  expect(sessions[0]).toMatchObject({ session_id, state: 'deleted' });
});

it("lists a project's chats page by page, without those of others", async () => {
  const { project_id } = await client.call('project.CreateProject', { name: 'Pages' });
  const inProject = () => client.call('session.CreateSession', { project_id });
  const ids = [await inProject(), await inProject()].map(({ session_id }) => session_id);
  await createSession();

  const list = async (page?: string) =>
    client.call('session.ListSessions', { project_id, limit: 1, ...(page && { page }) });
  const first = await list();
  const second = await list(first.page.next_cursor);
  const listed = [...first.sessions, ...second.sessions].map(({ session_id }) => session_id);
  expect(new Set(listed)).toEqual(new Set(ids));
  expect(second.page).toEqual({});
});

it('archives a session that works, after stopping it, and does not delete one', async () => {
  const session_id = await createSession();
  await client.call('session.SendMessage', { session_id, clientMsgId: 'm1', text: 'hello' });
  await expect(client.call('session.Delete', { session_id })).rejects.toMatchObject({
    status: 409,
  });
  await client.call('session.Archive', { session_id });
  expect(await client.call('session.GetSession', { session_id })).toMatchObject({
    state: 'archived',
  });
  await client.call('session.Restore', { session_id });
  expect(await client.call('session.GetSession', { session_id })).toMatchObject({ state: 'idle' });

  const log = service.state.sessions.get(session_id)!;
  const subagent = { background: true, state: 'running' } as const;
  log.append('tool', { tool_call_id: 'crawl', tool: 'Task', phase: 'started', subagent });
  const paused = { state: 'paused' } as const;
  log.update({ ...paused, background_subagents: 1 });
  await client.call('session.Archive', { session_id });
  await client.call('session.Restore', { session_id });
  expect(await client.call('session.GetSession', { session_id })).toMatchObject({
    ...paused,
    background_subagents: 0,
  });
});

it('sends nothing of an archived queue, and goes on with it once the session is restored', async () => {
  const session_id = await createSession();
  const send = (clientMsgId: string) =>
    client.call('session.SendMessage', { session_id, clientMsgId, text: clientMsgId });
  await send('m1');
  await send('m2');
  await client.call('session.Archive', { session_id });
  const resume = () => client.call('session.ResumeQueuedMessages', { session_id });
  await expect(resume()).rejects.toMatchObject({ status: 409 });
  // Had somebody been changing it, the archive would have held nothing.
  const queues = queuedMessages(service.state);
  queues.set(session_id, [{ clientMsgId: 'm2', text: 'm2' }]);
  await client.call('session.Restore', { session_id });
  expect(queues.get(session_id)).toEqual([]);
});

it('shows nobody the sessions of another user', async () => {
  const session_id = await createSession();
  const other = await createTestClient(service, { email: 'other@example.com' });
  const calls = ['session.GetSession', 'session.Rename', 'messaging.FetchMessages'] as const;
  for (const id of calls) {
    await expect(other.call(id, { session_id, title: 'x' })).rejects.toMatchObject({ status: 404 });
  }
  expect((await other.call('session.ListRecentSessions')).sessions).toEqual([]);
});

it('tells what an agent can do, all of it only once the server has run', async () => {
  const { workspace_id } = await client.call('workspace.Get');
  const ask = async () => {
    const params = { workspace_id, harness: 'claude_code' };
    return (await client.call('catalog.GetEffectiveCapabilities', params)).items;
  };
  const capabilities = { supports_steer: true, supports_ultracode: true };
  expect(await ask()).toMatchObject([{ reported: true, capabilities }]);

  service.switches.put({ table: 'environments', id: workspace_id, row: { state: 'provisioning' } });
  const [unknown] = await ask();
  expect(unknown).toMatchObject({ reported: false, capabilities: { supports_steer: true } });
  expect(unknown.capabilities).not.toHaveProperty('supports_ultracode');
});

it('gives a new user a workspace with the first look at the account, but no server', async () => {
  const newcomer = await createTestClient(service, { email: 'newcomer@example.com' });
  await expect(newcomer.call('workspace.Get')).rejects.toMatchObject({ status: 404 });
  await newcomer.call('account.GetMe');
  const { workspace_id } = await newcomer.call('workspace.Get');

  await expect(newcomer.call('lifecycle.GetEnvironment', { workspace_id })).rejects.toMatchObject({
    status: 404,
  });
  expect(await newcomer.call('billing.GetSubscription')).toEqual({
    plus: { state: 'none', runnable: false },
  });
});

it('keeps the settings of whoever saved first', async () => {
  const { version, ...settings } = await client.call('config.GetConfig');
  const save = (theme: string) =>
    client.call('config.PutConfig', { ...settings, theme, expected_version: version });
  await save('dark');
  await expect(save('light')).rejects.toMatchObject({ body: { code: 'CONFLICT' } });
  expect(await client.call('config.GetConfig')).toMatchObject({ theme: 'dark', ...settings });
});

it('serves an upload as a file, never as a page, and to a fork of its session, too', async () => {
  const session_id = await createSession();
  const file = { session_id, kind: 'attached_file', name: 'ä.html' };
  const { upload_url, attachment_id } = await client.call('session.CreateAttachmentUpload', file);
  const headers = { 'content-type': 'text/html' };
  await fetch(upload_url, { method: 'PUT', headers, body: '<script>alert(1)</script>' });

  // Older messages name their pictures by the upload.
  const upload_id = upload_url.split('/').at(-1);
  expect(await client.call('upload.GetDownloadURL', { upload_id })).toEqual({ url: upload_url });
  const other = await createTestClient(service, { email: 'other@example.com' });
  await expect(other.call('upload.GetDownloadURL', { upload_id })).rejects.toMatchObject({
    status: 404,
  });

  const fork = await client.call('session.Fork', { session_id });
  await client.call('session.Delete', { session_id });
  const { url } = await client.call('session.GetAttachmentURL', { ...fork, attachment_id });
  const answer = await fetch(url);
  expect(await answer.text()).toBe('<script>alert(1)</script>');
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'content-disposition': "attachment; filename*=UTF-8''%C3%A4.html",
    'content-security-policy': "sandbox; default-src 'none'",
    'x-content-type-options': 'nosniff',
  });
});

it('lists what a session drew on, the latest first and each once', async () => {
  const session_id = await createSession();
  const log = service.state.sessions.get(session_id)!;
  const page = { kind: 'web', url: 'https://example.com/a', title: 'A' };
  const file = { kind: 'file', url: 'src/b.js', title: 'b.js' };
  const photo = { kind: 'image', ref: 'att_1', name: 'c.png', content_type: 'image/png' };
  log.append('status', { status: 'turn_completed', sources: [page] });
  log.append('message', { role: 'user', text: 'look', attachments: [photo] });
  log.append('status', { status: 'turn_completed', sources: [file, page] });

  const list = (limit?: number) =>
    client.call('session.ListSessionSources', { session_id, ...(limit && { limit }) });
  const upload = { kind: 'upload', attachment_id: 'att_1', title: 'c.png' };
  expect(await list()).toEqual({ items: [file, page, { ...upload, content_type: 'image/png' }] });
  expect(await list(1)).toEqual({ items: [file] });
});
