import { appendFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Session } from '@qd/contracts/session.ts';
import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { FolderInUseError, joinLocalService, startLocalService } from './index.ts';
import { createState } from './state.ts';
import { createStateSaver, loadSnapshot } from './stateFile.ts';
import { callOperation, createTestClient } from './testing/client.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'state-file-'));
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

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

it('has all that it has confirmed or told, though it was killed right after', async () => {
  const killed = await startLocalService({ folder });
  const client = await createTestClient(killed);
  const { session_id } = await client.call('session.CreateSession');
  const socket = await client.connect();
  socket.subscribe(session_id);
  killed.state.sessions.get(session_id)!.append('message', { role: 'user', text: 'hi' });
  await socket.frame(({ data }) => data?.payload?.text === 'hi');
  await client.call('session.Rename', { session_id, title: 'Mine' });
  const copy = path.join(folder, 'copy');
  for (const name of ['state.json', 'state.json.changes']) {
    await cp(path.join(folder, name), path.join(copy, name));
  }
  await killed.close();

  const next = await startLocalService({ folder: copy });
  const { session, events } = next.state.sessions.get(session_id)!;
  expect([session.title, events]).toMatchObject(['Mine', [{ seq: 1, payload: { text: 'hi' } }]]);
  const headers = { authorization: `Bearer ${client.token}` };
  await callOperation(next.url, 'session.GetSession', { session_id }, headers);
  await next.close();
});

it('has what a client hears of on the disk before that is sent', async () => {
  const service = await startLocalService({ folder });
  const client = await createTestClient(service);
  const { session_id } = await client.call('session.CreateSession');
  const socket = await client.connect();
  socket.subscribe(session_id);
  await socket.settle();
  const saved: number[] = [];
  const send = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(() => {
    const { events } = loadSnapshot(path.join(folder, 'state.json'))!.sessions[0]!;
    saved.push(events.length);
  });
  service.state.sessions.get(session_id)!.append('message', { role: 'user', text: 'hi' });
  await vi.waitFor(() => expect(saved).toEqual([1]));
  send.mockRestore();
  await service.close();
});

/** Any state that follows another one: rows come, change in place, move and go, and logs grow. */
const step = fc.record({
  act: fc.constantFrom('set', 'change', 'delete', 'move', 'append', 'edit', 'rename', 'crash'),
  id: fc.constantFrom('a', 'b', '__proto__'),
  value: fc.nat(9),
});

it('reads the very state that was saved last, whatever has changed and whenever it crashed', async () => {
  const file = path.join(folder, 'state.json');
  await fc.assert(
    fc.property(fc.array(step, { maxLength: 30 }), (steps) => {
      rmSync(file, { force: true });
      let state = createState({ now: () => 0 });
      const open = () => createStateSaver({ file, snapshot: () => state.snapshot(), log: vi.fn() });
      let saver = open();
      for (const { act, id, value } of steps) {
        const rows = state.table<{ value: number }>('rows');
        const row = rows.get(id);
        const log = state.sessions.get(id) ?? state.addSession(fakeSession(id));
        if (act === 'set') rows.set(id, { value });
        if (act === 'change' && row) row.value = value;
        if (act === 'delete' || act === 'move') rows.delete(id);
        if (act === 'move' && row) rows.set(id, row);
        if (act === 'append') log.append('message', { value });
        if (act === 'edit') log.supersede(1, log.nextSeq);
        if (act === 'rename') log.update({ title: `${value}` });
        saver.save();
        expect(loadSnapshot(file)).toEqual(JSON.parse(JSON.stringify(state.snapshot())));
        if (act !== 'crash') continue;
        appendFileSync(`${file}.changes`, '{"tables":{"rows":');
        state = createState({ now: () => 0, snapshot: loadSnapshot(file) });
        saver = open();
      }
    }),
    { numRuns: 60 },
  );
});

const fakeSession = (session_id: string) => ({ session_id, state: 'idle' }) as Session;

it('takes no changes of an older state for its own', () => {
  const file = path.join(folder, 'state.json');
  const state = createState({ now: () => 0 });
  const open = () => createStateSaver({ file, snapshot: state.snapshot, log: vi.fn() });
  const saver = open();
  saver.save();
  state.table('rows').set('a', 1);
  saver.save();
  const old = readFileSync(`${file}.changes`, 'utf8');
  state.table('rows').delete('a');
  open().save();
  writeFileSync(`${file}.changes`, old);
  expect(loadSnapshot(file)?.tables.rows).toEqual([]);
});

it('tells once that it can’t save, and tries again until it can', async () => {
  vi.useFakeTimers();
  const file = path.join(folder, 'new', 'state.json');
  const log = vi.fn();
  const snapshot = vi.fn(() => ({ tables: {}, sessions: [] }));
  snapshot.mockImplementationOnce(failToWrite).mockImplementationOnce(failToWrite);
  const saver = createStateSaver({ file, snapshot, log, delayMs: 100 });
  saver.saveLater();
  vi.advanceTimersByTime(6_000);
  expect(log.mock.calls).toEqual([[expect.stringContaining('state not saved')]]);

  vi.advanceTimersByTime(6_000);
  expect(log).toHaveBeenLastCalledWith('state saved again');
  expect(loadSnapshot(file)).toEqual({ tables: {}, sessions: [] });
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
  const starting = startLocalService({ folder });
  // It comes while the first one doesn't know its address yet.
  const refusal = startLocalService({ folder }).catch((error: unknown) => error);
  const first = await starting;
  expect(await refusal).toEqual(new FolderInUseError(folder, first.url));
  await first.close();
  const third = await startLocalService({ folder });
  await third.close();
});

it('goes on at the same address when the service that it has joined ends', async () => {
  const first = await startLocalService({ folder });
  const client = await createTestClient(first);
  const { session_id } = await client.call('session.CreateSession');
  const joined = joinLocalService(first.url, { folder });
  await first.close();
  await vi.waitUntil(() => client.call('session.GetSession', { session_id }).catch(() => false), {
    interval: 200,
  });
  await joined.close();
  const next = await startLocalService({ folder });
  await next.close();
});
