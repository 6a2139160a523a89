/*
 * Checks uploads and local copies against a fake host, above all their progress, their cancelling
 * and files without a path. Promises that the tests resolve by hand hold a transfer open, so that
 * a cancel or an event can fall at a chosen moment. Uploads and copies differ on purpose: a
 * cancelled upload rejects at once, a cancelled copy only after the host has answered.
 */
import { HttpAbortError } from '@qd/core/runtime.ts';
import type { UploadResult } from '@qd/core/ipc/records.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { createFilesPort } from './filesPort.ts';
import { createHostSender } from './hostSender.ts';
import { createFakeBridge, type FakeBridge } from '../testing/fakeBridge.ts';

/**
 * The port and its sender must share one bridge, so that cancel requests are recorded beside the
 * transfers.
 */
const start = (bridge: FakeBridge) => createFilesPort(bridge, createHostSender(bridge));
const create = { session_id: 's1', size: 3 };
const source = { data: new Uint8Array(3), create };
const done: UploadResult = { ok: true, status: 200, upload: {} };
const file = new File(['abc'], 'a.txt');
/**
 * The ids are made inside the port, so tests read them from the recorded calls.
 */
const idsOf = (bridge: FakeBridge, channel: 'files:uploadBytes' | 'files:copyLocal') =>
  bridge.callsOf(channel).map((arg) => (arg as { id: string }).id);

it('tells the uploads’ progress apart, and listens for it once', async () => {
  // Both uploads wait for this one answer, so they end together.
  const answer = Promise.withResolvers<UploadResult>();
  const bridge = createFakeBridge({ 'files:uploadBytes': () => answer.promise });
  const { uploadBytes } = start(bridge);
  const seen: string[] = [];
  const uploads = ['a', 'b'].map((name) =>
    uploadBytes!(source, (ratio) => seen.push(`${name} ${ratio}`)),
  );
  const ids = idsOf(bridge, 'files:uploadBytes');
  // Separate ids are what lets progress find its upload.
  expect(new Set(ids).size).toBe(2);

  // Only this event counts: the next has an id that no upload here uses, and the one with ratio 1
  // comes after its upload has ended.
  bridge.emit('files:uploadProgress', { id: ids[1]!, ratio: 0.5 });
  bridge.emit('files:uploadProgress', { id: 'of an earlier page', ratio: 0.9 });
  answer.resolve(done);
  expect(await Promise.all(uploads)).toEqual([done, done]);
  bridge.emit('files:uploadProgress', { id: ids[0]!, ratio: 1 });
  expect(seen).toEqual(['b 0.5']);
  // Still 1 after both uploads have ended: the subscription is shared and stays.
  expect(bridge.subscriptionCount('files:uploadProgress')).toBe(1);
});

it('cancels an upload at once, and one that was cancelled before it began not at all', async () => {
  // The host never answers, so only the abort can end the upload.
  const bridge = createFakeBridge({ 'files:uploadBytes': () => new Promise(() => {}) });
  const { uploadBytes } = start(bridge);
  const abort = new AbortController();
  const upload = uploadBytes!(source, undefined, abort.signal);
  abort.abort();

  await expect(upload).rejects.toBeInstanceOf(HttpAbortError);
  const [id] = idsOf(bridge, 'files:uploadBytes');
  expect(bridge.callsOf('files:cancelUpload')).toEqual([{ id }]);

  // The signal is already aborted, so the second upload must add no call at all, not even a
  // cancel.
  const count = bridge.calls.length;
  await expect(uploadBytes!(source, undefined, abort.signal)).rejects.toThrow(HttpAbortError);
  expect(bridge.calls.length).toBe(count);
});

it('ends a cancelled copy only when the host has cleaned up', async () => {
  const answer = Promise.withResolvers<{ ok: true; path: string; copied: boolean }>();
  // The second argument looks up the path of a file; an empty string means that it has none.
  const bridge = createFakeBridge({ 'files:copyLocal': () => answer.promise }, async () => '/a');
  const abort = new AbortController();
  const settled = vi.fn();
  const copy = start(bridge).copyLocal!('s1', file, undefined, abort.signal);
  copy.then(settled, settled);
  // Lets the path lookup finish, so that the copy has reached the host before the abort.
  await settlePromises();
  abort.abort();
  await settlePromises();

  const [id] = idsOf(bridge, 'files:copyLocal');
  expect(bridge.callsOf('files:cancelCopy')).toEqual([{ id }]);
  // The cancel has been sent, but the copy stays open until the host answers.
  expect(settled).not.toHaveBeenCalled();
  // Even a copy that succeeded counts as cancelled once its signal was aborted.
  answer.resolve({ ok: true, path: '/b', copied: true });
  await expect(copy).rejects.toBeInstanceOf(HttpAbortError);
});

it('starts no copy that was cancelled while the path was looked up', async () => {
  const path = Promise.withResolvers<string>();
  const bridge = createFakeBridge({}, () => path.promise);
  const abort = new AbortController();
  const copy = start(bridge).copyLocal!('s1', file, undefined, abort.signal);
  abort.abort();
  path.resolve('/a');

  await expect(copy).rejects.toBeInstanceOf(HttpAbortError);
  // Neither a copy nor a cancel goes out, as the host never heard of this one.
  expect(bridge.calls).toEqual([]);
});

it('hands the host what stands in a file that lies nowhere, and asks nothing else about it', async () => {
  const copied = { ok: true, path: '/b', copied: true } as const;
  const bridge = createFakeBridge({ 'files:copyBytes': async () => copied }, async () => '');
  const files = start(bridge);
  const noPath = { ok: false, reason: 'no_path' };

  expect(await files.pathOf!(file)).toBeUndefined();
  expect(await files.localRef!('s1', file)).toEqual(noPath);
  // The missing path alone settles both answers, without asking the host.
  expect(bridge.calls).toEqual([]);
  expect(await files.copyLocal!('s1', file)).toEqual(copied);
  const data = new TextEncoder().encode('abc');
  expect(bridge.callsOf('files:copyBytes')).toMatchObject([{ name: 'a.txt', data }]);
  // A bridge that can't look up paths gives a port without `copyLocal`, so callers can test for
  // the method.
  expect(start(createFakeBridge())).not.toHaveProperty('copyLocal');
});
