import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeHome, startProgram } from '../apps/cloud-helper/src/testing/startProgram.ts';

async function start() {
  const service = await startLocalService({ log: () => {}, pace: 0 });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { home, project } = await makeHome();
  const timestamp = '2026-03-01T10:00:00Z';
  const claude = (role: string, content: string) => ({
    ...{ type: role, timestamp, cwd: project, sessionId: 'earlier', message: { role, content } },
  });
  const codex = (role: string, text: string) => ({
    ...{ type: 'response_item', timestamp },
    payload: { type: 'message', role, content: [{ type: 'input_text', text }] },
  });
  const meta = { type: 'session_meta', timestamp, payload: { id: 'cx_1', cwd: project } };
  const files = {
    '.claude/projects/-site/cc_1.jsonl': [claude('user', 'Mend it'), claude('assistant', 'Done')],
    '.codex/sessions/2026/03/01/rollout-1.jsonl': [
      ...[meta, codex('user', 'List it'), codex('assistant', 'One')],
    ],
  };
  for (const [file, lines] of Object.entries(files)) {
    await mkdir(path.dirname(path.join(home, file)), { recursive: true });
    await writeFile(path.join(home, file), lines.map((line) => JSON.stringify(line)).join('\n'));
  }
  const program = await startProgram({ home, url: service.url });
  await program.signIn(client.userId, client.token);
  await program.request('devices.register', {});
  return { service, client, program, home, project };
}

it.each([
  {
    ...{ source: 'claude_code', method: 'session_import.prepare', format: 'claude_jsonl' },
    said: ['Mend it', 'Done'],
  },
  { source: 'codex', method: 'session_import.pack', format: 'cshare', said: ['List it', 'One'] },
])('makes a chat of a session of $source on this computer', async (tool) => {
  const { service, client, program, home } = await start();
  const { sessions } = await program.request<any>('session_import.list', { source: tool.source });
  const { id, original_session_id } = sessions[0];
  const copy = await program.request<any>(tool.method, { id, out_dir: home });
  const { import_id, upload_url } = await client.call('session.CreateSessionImport', {
    ...{ format: tool.format, byte_size: copy.byte_size, sha256: copy.sha256 },
    ...(tool.format === 'claude_jsonl' && { original_session_id }),
  });
  await fetch(upload_url, { method: 'PUT', body: await readFile(copy.path) });
  await client.call('session.CommitSessionImport', { import_id });
  const { session_id } = await vi.waitUntil(async () => {
    const answer = await client.call('session.GetSessionImport', { import_id });
    return answer.status === 'succeeded' && answer;
  });

  const messages = service.state.sessions
    .get(session_id)!
    .events.filter(({ type }) => type === 'message');
  expect(messages.map(({ payload }: any) => payload.text)).toEqual(tool.said);
  const known = { origin: tool.source, original_session_ids: [original_session_id] };
  expect(await client.call('session.LookupSessionImports', known)).toEqual({
    items: [{ original_session_id, session_id }],
  });
});

it('adds a project that the program has found here', async () => {
  const { client, project } = await start();
  const { machine_id } = await vi.waitUntil(async () => {
    const { machines } = await client.call('machine.ListMachines');
    return machines.find(({ kind, status }: any) => kind === 'desktop' && status === 'online');
  });
  const { scan_id } = await client.call('machine.RequestProjectScan', { machine_id });
  const { projects } = await vi.waitUntil(async () => {
    const scan = await client.call('machine.GetProjectScan', { scan_id });
    return scan.status === 'completed' && scan;
  });
  expect(projects).toMatchObject([{ name: 'site', path: project }]);
  await client.call('machine.RequestProjectImport', { scan_id, paths: [project] });
  expect((await client.call('project.ListProjects')).projects).toMatchObject([
    { name: 'site', run_location: 'local' },
  ]);
});
