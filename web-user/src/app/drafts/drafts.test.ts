import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  addComposer,
  clearAllDrafts,
  createDraftWriter,
  hasDrafts,
  joinStoredDraft,
  onDraftUnstored,
  readDraft,
  runDraftOp,
  saveDraft,
  saveDraftsOnLeave,
  sentDraft,
  trackSentDraft,
  writeDraft,
} from './index.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('saves when typing pauses, each text under its own key, and none of blanks', async () => {
  const storage = createFakeStorage({ drafts: { s2: 'old' } });
  const writer = createDraftWriter(storage);
  writer.schedule('s1', { text: 'on' });
  writer.schedule('s1', { text: 'one' });
  await vi.advanceTimersByTimeAsync(499);
  expect(storage.dump('drafts')).toEqual({ s2: 'old' });
  writer.schedule('s2', { text: '  ' });
  await vi.advanceTimersByTimeAsync(500);
  expect(storage.dump('drafts')).toEqual({ s1: 'one' });
});

it('leaves nothing behind for the next user: not what was about to be saved, nor what was being', async () => {
  const storage = createFakeStorage({ drafts: { s1: 'stored' } });
  createDraftWriter(storage).schedule('s2', { text: 'about to be saved' });
  const joining = joinStoredDraft(storage, 's3', 'being saved', 'append');
  await clearAllDrafts(storage);
  await joining;
  await vi.advanceTimersByTimeAsync(1000);
  expect(storage.dump('drafts')).toEqual({});
});

it('writes nothing down any more from a composer that is still on the page of who has left', async () => {
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  vi.stubGlobal('document', new EventTarget());
  const storage = createFakeStorage();
  saveDraftsOnLeave(storage);
  addComposer(storage, 's1', () => void saveDraft(storage, 's1', { text: 'half a thought' }));
  await clearAllDrafts(storage);
  page.dispatchEvent(new Event('pagehide'));
  await settlePromises();
  expect(storage.dump('drafts')).toEqual({});
  vi.unstubAllGlobals();
});

it('saves at once what its page would not live to save, and keeps nothing that has been sent', () => {
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  vi.stubGlobal('document', new EventTarget());
  const storage = createFakeStorage();
  // No answer arrives any more.
  storage.get = () => new Promise(() => {});
  const stopSaving = saveDraftsOnLeave(storage);
  void runDraftOp(storage, 's1', () => readDraft(storage, 's1'));
  createDraftWriter(storage).schedule('s1', { text: 'half a thought' });
  void saveDraft(storage, 's2', { text: 'sent' });
  trackSentDraft(storage, 's2', 'sent')(true);

  page.dispatchEvent(new Event('pagehide'));
  expect(storage.dump('drafts')).toEqual({ s1: 'half a thought' });
  stopSaving();
  vi.unstubAllGlobals();
});

it.each([
  { written: 'sent', isSent: true, left: {} },
  { written: 'sent', isSent: false, left: { s1: 'sent' } },
  { written: 'sent and more', isSent: true, left: { s1: 'sent and more' } },
])('drops a draft only with the text that arrived: $written, $isSent', async (message) => {
  const storage = createFakeStorage();
  const report = trackSentDraft(storage, 's1', 'sent');
  await writeDraft(storage, 's1', { text: message.written });
  const outcome = sentDraft(storage, 's1', 'sent');
  report(message.isSent);
  expect(await outcome).toBe(message.isSent);
  await settlePromises();
  expect(storage.dump('drafts')).toEqual(message.left);
  expect(sentDraft(storage, 's1', 'sent')).toBeUndefined();
});

it('keeps for the page what finds no room in the storage, and tells', async () => {
  const full = { ...createFakeStorage() };
  const { set } = full;
  full.set = () => Promise.reject(new Error('Full'));
  const tell = vi.fn();
  onDraftUnstored(full, tell);
  await saveDraft(full, 's1', { text: 'half a thought' });
  expect(await readDraft(full, 's1')).toEqual({ text: 'half a thought' });
  expect(await hasDrafts(full)).toBe(true);
  expect(tell).toHaveBeenCalledOnce();

  full.set = set;
  await saveDraft(full, 's1', { text: 'a thought' });
  expect(await full.get('drafts', 's1')).toBe('a thought');
  expect(await readDraft(full, 's1')).toEqual({ text: 'a thought' });
});

it('goes on after three seconds when the storage hangs', async () => {
  const storage = createFakeStorage();
  storage.get = () => new Promise(() => {});
  const read = readDraft(storage, 's1');
  await vi.advanceTimersByTimeAsync(3000);
  expect(await read).toEqual({ text: '' });
});
