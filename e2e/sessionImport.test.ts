import { mkdir, readdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeHome } from '../apps/cloud-helper/src/testing/startProgram.ts';
import { openApp } from './desktop-app/openApp.ts';

const SECRET = 'hunter2';
const timestamp = '2026-03-01T10:00:00Z';

const claudeLine = (role: string, content: unknown) => ({
  ...{ type: role, timestamp, message: { role, content } },
});
const codexLine = (type: string, payload: object) => ({ timestamp, type, payload });
const codexMessage = (role: string, text: string) =>
  codexLine('response_item', { type: 'message', role, content: [{ text }] });

/** By their places in the home folder. In each, a tool has printed a secret. */
const SESSIONS = {
  '.claude/projects/-work-shop/one.jsonl': [
    claudeLine('user', 'Why does the shop not start?'),
    claudeLine('assistant', [{ type: 'tool_use', id: 't1', name: 'Bash', input: {} }]),
    claudeLine('user', [
      { type: 'tool_result', tool_use_id: 't1', content: `PORT=80\nDB_PASSWORD=${SECRET}` },
    ]),
    claudeLine('assistant', [{ type: 'text', text: 'The port is taken.' }]),
  ],
  '.codex/sessions/2026/03/01/rollout-1.jsonl': [
    codexLine('session_meta', { id: 'cx_1', cwd: '/srv/shop' }),
    codexMessage('user', 'Count the orders'),
    codexLine('response_item', { type: 'function_call', call_id: 'c1', name: 'shell' }),
    codexLine('response_item', {
      ...{ type: 'function_call_output', call_id: 'c1' },
      output: `orders: 12, api_key: ${SECRET}`,
    }),
    codexMessage('assistant', 'There are twelve.'),
  ],
};

it('brings sessions of other tools on this computer into the chats, without the secrets in them', async () => {
  const { home } = await makeHome();
  for (const [place, lines] of Object.entries(SESSIONS)) {
    const file = path.join(home, place);
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, lines.map((line) => JSON.stringify(line)).join('\n'));
  }
  const service = await startLocalService({ log: () => {}, pace: 0 });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { invoke, request } = await openApp(service, home);

  async function bringIn(channel: string, source: string): Promise<string> {
    const { sessions } = await vi.waitUntil(() =>
      request('session_import.list', { source }).catch(() => null),
    );
    const { token, redactHits } = await invoke(channel, { id: sessions[0].id });
    expect(redactHits).toBe(1);
    const { status, importId: import_id } = await invoke('import:uploadLocal', { token });
    expect(status).toBe(200);
    await client.call('session.CommitSessionImport', { import_id });
    const done = await vi.waitUntil(async () => {
      const answer = await client.call('session.GetSessionImport', { import_id });
      return answer.status !== 'processing' && answer;
    });
    expect(done).toMatchObject({ status: 'succeeded', message_count: 2 });
    return done.session_id;
  }

  const chats = [
    await bringIn('import:prepareLocal', 'claude_code'),
    await bringIn('import:packLocal', 'codex'),
  ].map((id) => service.state.sessions.get(id)!);
  expect(chats.map(({ session }) => session.title)).toEqual([
    'Why does the shop not start?',
    'Count the orders',
  ]);
  const outputs = chats.flatMap(({ events }) =>
    events.flatMap(({ payload }) => (payload as { output?: string }).output ?? []),
  );
  expect(outputs).toEqual(['PORT=80\nDB_PASSWORD=***', 'orders: 12, api_key: ***']);
  expect(JSON.stringify(chats.map(({ events }) => events))).not.toContain(SECRET);
  expect(await readdir(path.join(home, '.app/local-imports'))).toEqual([]);
});
