import { execFileSync } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

const CHUNK_BYTES = 16 * 1024 * 1024;
const folder = mkdtempSync(path.join(tmpdir(), 'upload-test-'));
let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService({ pace: 0 });
  client = await createTestClient(service);
});
afterAll(async () => {
  await service.close();
  rmSync(folder, { recursive: true });
});

/** Packs files with the system's own program. */
function pack(files: Record<string, string | Buffer>, ...options: string[]): Buffer {
  const home = mkdtempSync(path.join(folder, 'in-'));
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(home, name)), { recursive: true });
    writeFileSync(path.join(home, name), content);
  }
  const args = ['--format=ustar', '-czf', '-', ...options, ...Object.keys(files)];
  return execFileSync('tar', args, { cwd: home, maxBuffer: Infinity });
}

async function send(archive: Buffer) {
  const { project_id } = await client.call('project.CreateProject', { name: 'Notes' });
  const count = Math.ceil(archive.length / CHUNK_BYTES);
  const sizes = { archive_bytes: archive.length, chunk_count: count };
  const begin = { project_id, dest_dir: 'notes', ...sizes };
  const { upload_id } = await client.call('upload.Begin', begin);
  const chunks = [];
  for (let index = 0; index < count; index += 1) {
    const piece = archive.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES);
    const { url } = await client.call('upload.ChunkURL', { upload_id, index });
    const headers = { origin: 'https://bundle.invalid' };
    const body = new Uint8Array(piece);
    expect((await fetch(url, { method: 'PUT', headers, body })).ok).toBe(true);
    const sha256 = createHash('sha256').update(piece).digest('hex');
    chunks.push({ index, size: piece.length, sha256 });
  }
  const { localDir } = service.state.projects.get(project_id)!;
  return { project_id, upload_id, chunks, localDir };
}

const endOf = (upload_id: string) =>
  vi.waitUntil(async () => {
    const upload = await client.call('upload.Get', { upload_id });
    return upload.status !== 'importing' && upload;
  });

it('brings a folder into the project, byte for byte, however many pieces it takes', async () => {
  const files = {
    'README.md': '# 你好\n',
    [`${'deep/'.repeat(25)}file.txt`]: 'far down',
    'photo.raw': randomBytes(CHUNK_BYTES + 5),
  };
  const { project_id, upload_id, chunks, localDir } = await send(pack(files));
  expect(chunks).toHaveLength(2);
  await client.call('upload.Commit', { upload_id, chunks });
  const source = { kind: 'upload', upload_id, path: 'notes' };
  await client.call('project.AttachSource', { project_id, source });
  expect(await endOf(upload_id)).toMatchObject({ status: 'imported' });

  for (const [name, content] of Object.entries(files)) {
    expect(readFileSync(path.join(localDir, 'notes', name)).equals(Buffer.from(content))).toBe(
      true,
    );
  }
  expect(await client.call('project.GetProject', { project_id })).toMatchObject({
    sources: [source],
  });
  const { commits } = await client.call('project.ListCommits', { project_id });
  expect(commits).toHaveLength(2);
});

it('takes no piece that got damaged on its way, but the same one sent again', async () => {
  const archive = pack({ 'a.txt': 'a' });
  const { upload_id, chunks } = await send(archive);
  const { url } = await client.call('upload.ChunkURL', { upload_id, index: 0 });
  await fetch(url, { method: 'PUT', body: new Uint8Array(archive.length) });
  await expect(client.call('upload.Commit', { upload_id, chunks })).rejects.toMatchObject({
    body: { code: 'INVALID_ARGUMENT' },
  });
  await fetch(url, { method: 'PUT', body: new Uint8Array(archive) });
  await client.call('upload.Commit', { upload_id, chunks });
  expect(await endOf(upload_id)).toMatchObject({ status: 'imported' });
});

it('leaves nothing of a cancelled upload behind', async () => {
  const { project_id, upload_id } = await send(pack({ 'a.txt': 'a' }));
  const { url } = await client.call('upload.ChunkURL', { upload_id, index: 0 });
  expect((await fetch(url)).ok).toBe(true);
  await client.call('project.DeleteProject', { project_id });
  expect((await fetch(url)).status).toBe(404);
});

it.each([
  { what: 'a way out of the folder', options: ['-P', '--transform=s,^,../../,'] },
  { what: 'an absolute name', options: ['-P', `--transform=s,^,${folder}/,`] },
  { what: 'settings for Git', options: ['--transform=s,^,.GIT/,'] },
  { what: 'a link', options: ['-P', '--transform=s,^/,,rSH', '/proc/self/exe'] },
])('refuses an archive with $what whole', async ({ options }) => {
  const { upload_id, chunks, localDir } = await send(pack({ 'evil.txt': 'x' }, ...options));
  await client.call('upload.Commit', { upload_id, chunks });
  expect(await endOf(upload_id)).toMatchObject({
    status: 'rejected',
    report: { violation: expect.any(String) },
  });
  for (const place of [folder, path.dirname(localDir), path.join(localDir, 'notes')]) {
    expect(existsSync(path.join(place, 'evil.txt'))).toBe(false);
  }
});
