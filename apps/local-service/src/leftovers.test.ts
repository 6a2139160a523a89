import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { startLocalService } from './index.ts';
import { execRecords } from './machines/execRecords.ts';
import { callOperation, createTestClient } from './testing/client.ts';

it('ends the calls and transfers of a service that was killed, and leaves nothing of them on the disk', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'leftovers-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const before = await startLocalService({ folder, pace: 0 });
  const client = await createTestClient(before);
  const put = (url: string) => fetch(url, { method: 'PUT', body: 'half' });

  const { project_id } = await client.call('project.CreateProject', { name: 'Tea' });
  const sizes = { archive_bytes: 4, chunk_count: 1 };
  const upload = await client.call('upload.Begin', { project_id, dest_dir: 'tea', ...sizes });
  const { upload_id } = upload;
  await put((await client.call('upload.ChunkURL', { upload_id, index: 0 })).url);
  const file = { format: 'cshare', byte_size: 4, sha256: '0'.repeat(64) };
  const { import_id, upload_url } = await client.call('session.CreateSessionImport', file);
  await put(upload_url);
  const { session_id } = await client.call('session.CreateSession');
  const kept = await client.call('session.CreateAttachmentUpload', { session_id, name: 'a.txt' });
  await put(kept.upload_url);

  // As a kill leaves them.
  Object.assign(before.state.table('project-uploads').get(upload_id)!, { status: 'importing' });
  Object.assign(before.state.table('session-imports').get(import_id)!, { status: 'processing' });
  execRecords(before.state).set('call_1', {
    ...{ record_id: 'call_1', machine_id: 'm_1', session_id, op: 'exec', result: 'running' },
  });
  const projects = path.join(folder, 'projects');
  mkdirSync(path.join(projects, `${project_id}.${upload_id}`));
  mkdirSync(path.join(projects, `p_${randomUUID()}`));
  await before.close();

  const after = await startLocalService({ folder, pace: 0 });
  onTestFinished(() => after.close());
  const call = (id: Parameters<typeof callOperation>[1], params?: Record<string, unknown>) =>
    callOperation(after.url, id, params, { authorization: `Bearer ${client.token}` });
  expect(await call('upload.Get', { upload_id })).toMatchObject({ status: 'failed' });
  expect(await call('session.GetSessionImport', { import_id })).toMatchObject({
    ...{ status: 'failed', error: { details: { reason: 'interrupted' } } },
  });
  expect(execRecords(after.state).get('call_1')).toMatchObject({ result: 'interrupted' });
  expect(readdirSync(projects)).toEqual([project_id]);
  expect(readdirSync(path.join(folder, 'uploads'))).toEqual([path.basename(kept.upload_url)]);
});
