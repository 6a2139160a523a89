import { cp, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FolderInUseError, startLocalService } from './index.ts';
import { createStateSaver } from './stateFile.ts';
import { callOperation, createTestClient } from './testing/client.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'state-file-'));
});
afterEach(() => rm(folder, { recursive: true }));

it('keeps everything over a restart: sign-ins, sessions, uploads and answered keys', async () => {
  const before = await startLocalService({ folder });
  const client = await createTestClient(before);
  const key = { 'idempotency-key': 'k1' };
  const { session_id } = await client.call('session.CreateSession', {}, key);
  const file = { session_id, kind: 'attached_file', name: 'notes.txt' };
  const upload = await client.call('session.CreateAttachmentUpload', file);
  await fetch(upload.upload_url, { method: 'PUT', body: 'remember' });
  before.state.sessions.get(session_id)!.append('message', { role: 'user', text: 'hi' });
  await before.close();

  const after = await startLocalService({ folder });
  const call: typeof client.call = (id, params, headers) =>
    callOperation(after.url, id, params, { authorization: `Bearer ${client.token}`, ...headers });
  const { messages } = await call('messaging.FetchMessages', { session_id });
  const { attachment_id } = upload;
  const { url } = await call('session.GetAttachmentURL', { session_id, attachment_id });

  expect(messages).toMatchObject([{ seq: 1, payload: { text: 'hi' } }]);
  expect(await (await fetch(url)).text()).toBe('remember');
  expect(await call('session.CreateSession', {}, key)).toEqual({ session_id });
  await after.close();
});

it('knows a sign-in again though it was killed right after its answer', async () => {
  const killed = await startLocalService({ folder });
  const login = `${killed.url}/auth/v1/tolvenar/login`;
  const { headers } = await fetch(login, { redirect: 'manual' });
  const copy = path.join(folder, 'copy');
  await cp(path.join(folder, 'state.json'), path.join(copy, 'state.json'));
  await killed.close();

  const cookie = headers.getSetCookie().map((line) => line.split(';')[0]);
  const next = await startLocalService({ folder: copy });
  const refresh = { method: 'POST', headers: { cookie: cookie.join('; ') } };
  expect(await fetch(`${next.url}/auth/v1/refresh`, refresh)).toMatchObject({ ok: true });
  await next.close();
});

it('writes many changes at once, and the last of them at the end', async () => {
  vi.useFakeTimers();
  const file = path.join(folder, 'new', 'state.json');
  const snapshot = vi.fn(() => ({ tables: {}, sessions: [] }));
  const saver = createStateSaver({ file, snapshot, log: vi.fn(), delayMs: 100 });
  for (let change = 0; change < 5; change += 1) {
    saver.change();
    vi.advanceTimersByTime(40);
  }
  expect(snapshot).toHaveBeenCalledTimes(1);
  saver.close();
  saver.close();
  expect(snapshot).toHaveBeenCalledTimes(2);
  expect(await readdir(path.dirname(file))).toEqual(['state.json']);
});

it('tells once that it can’t save, and tries again until it can', async () => {
  vi.useFakeTimers();
  const file = path.join(folder, 'state.json');
  const log = vi.fn();
  const snapshot = vi.fn(() => ({ tables: {}, sessions: [] }));
  snapshot.mockImplementationOnce(failToWrite).mockImplementationOnce(failToWrite);
  const saver = createStateSaver({ file, snapshot, log, delayMs: 100 });
  saver.change();
  vi.advanceTimersByTime(6_000);
  expect(log.mock.calls).toEqual([[expect.stringContaining('state not saved')]]);

  vi.advanceTimersByTime(6_000);
  expect(log).toHaveBeenLastCalledWith('state saved again');
  expect(await readFile(file, 'utf8')).toBe('{"tables":{},"sessions":[]}');
});

function failToWrite(): never {
  throw new RangeError('too deep');
}

it('does not start over a damaged file, which it would then replace', async () => {
  const file = path.join(folder, 'state.json');
  await writeFile(file, '{"tables":');
  await expect(startLocalService({ folder })).rejects.toThrow(`${file} can't be read`);
  expect(await readFile(file, 'utf8')).toBe('{"tables":');
});

it('leaves a folder to the service that has it, and says where that one answers', async () => {
  const first = await startLocalService({ folder });
  const second = startLocalService({ folder });
  await expect(second).rejects.toThrow(FolderInUseError);
  await expect(second).rejects.toMatchObject({ url: first.url });
  await first.close();
  const third = await startLocalService({ folder });
  await third.close();
});
