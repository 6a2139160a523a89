import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { expect, it, vi } from 'vitest';
import { clearAllDrafts, removeSessionDrafts, saveDraftsOnLeave } from '#app/drafts/index.ts';
import { createComposerDraft } from './composerDraft.ts';

it.each([
  { typed: ['new'], left: 'new' },
  // The user hasn't seen the stored text, so an empty composer says nothing about it.
  { typed: ['n', ''], left: 'old' },
])('leaves "$left" when $typed was typed before the stored text came', async ({ typed, left }) => {
  for (const leavesEarly of [true, false]) {
    const storage = createFakeStorage({ drafts: { s1: 'old' } });
    const draft = createComposerDraft({ storage, key: 's1' });
    const leave = draft.open();
    for (const text of typed) draft.type(text);
    if (!leavesEarly) await settlePromises();
    leave();
    await settlePromises();
    expect(storage.dump('drafts'), `leaves early: ${leavesEarly}`).toEqual({ s1: left });
  }
});

/** A page with the chat's composer, which finds what is stored. */
async function openPage(storage: PlatformStorage) {
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  vi.stubGlobal('document', new EventTarget());
  const draft = createComposerDraft({ storage, key: 's1' });
  draft.open();
  saveDraftsOnLeave(storage);
  await settlePromises();
  return { draft, leave: () => page.dispatchEvent(new Event('pagehide')) };
}

it('is there after a reload, whatever another window has sent meanwhile', async () => {
  const storage = createFakeStorage();
  const { draft, leave } = await openPage(storage);
  draft.type('B');
  // The other window keeps its text in the same place.
  await storage.set('drafts', 's1', 'A');
  await storage.delete('drafts', 's1');
  leave();
  await settlePromises();
  expect(storage.dump('drafts')).toEqual({ s1: 'B' });
});

it('is there after a look at another page, whatever another window has sent meanwhile', async () => {
  const storage = createFakeStorage({ drafts: { s1: 'B' } });
  const lookAt = async (whileOpen: () => Promise<void>) => {
    const close = createComposerDraft({ storage, key: 's1' }).open();
    await settlePromises();
    await whileOpen();
    close();
    await settlePromises();
    return storage.dump('drafts');
  };
  expect(await lookAt(() => storage.delete('drafts', 's1'))).toEqual({ s1: 'B' });
  // A chat that is deleted leaves nothing, nor does a user who signs out.
  expect(await lookAt(() => removeSessionDrafts(storage, 's1'))).toEqual({});
  await storage.set('drafts', 's1', 'B');
  expect(await lookAt(() => clearAllDrafts(storage))).toEqual({});
});

it('takes no place of what another window has written on since it was found here', async () => {
  const storage = createFakeStorage({ drafts: { s1: 'A' } });
  const { leave } = await openPage(storage);
  await storage.set('drafts', 's1', 'A and B');
  leave();
  await settlePromises();
  expect(storage.dump('drafts')).toEqual({ s1: 'A and B' });
});

it('goes for good with what was put into it and sent before the stored text came', async () => {
  const draft = createComposerDraft({ storage: createFakeStorage(), key: 's1' });
  draft.open();
  draft.insert('Written early', 'append');
  draft.send()(true);
  await settlePromises();
  expect(draft.getState().text).toBe('');
});

it('isn’t there after a reload when another window has sent it', async () => {
  const storage = createFakeStorage({ drafts: { s1: 'A' } });
  const here = createComposerDraft({ storage, key: 's1' });
  const close = here.open();
  await settlePromises();
  await storage.delete('drafts', 's1');
  here.dropArrived((text) => text === 'A');
  here.noteFiles(true);
  close();
  await settlePromises();
  expect(storage.dump('drafts')).toEqual({});
});

it.each([
  { last: 'Go on', text: '', why: 'it arrived' },
  { last: 'Hello', text: 'Go on', why: 'it got lost' },
])('opens with "$text" after a crash while a text was sent: $why', async ({ last, text }) => {
  const storage = createFakeStorage();
  const sending = createComposerDraft({ storage, key: 's1' });
  sending.open();
  await settlePromises();
  sending.type('Go on');
  sending.send();
  await settlePromises();

  const next = createComposerDraft({ storage: { ...storage }, key: 's1' });
  next.open();
  await settlePromises();
  next.dropArrived((sent) => sent === last);
  expect(next.getState().text).toBe(text);
});

it('keeps a text that was typed once more after it had been sent', async () => {
  const storage = createFakeStorage({ drafts: { s1: 'Go on' } });
  const draft = createComposerDraft({ storage, key: 's1' });
  draft.dropArrived(() => true);
  draft.open();
  await settlePromises();
  expect(draft.getState().text).toBe('Go on');
});

it('knows after a crash that files were to go with the text', async () => {
  const storage = createFakeStorage();
  const draft = createComposerDraft({ storage, key: 's1' });
  const close = draft.open();
  await settlePromises();
  draft.type('Look');
  draft.noteFiles(true);
  close();
  await settlePromises();

  const next = createComposerDraft({ storage: { ...storage }, key: 's1' });
  next.open();
  await settlePromises();
  expect(next.getState()).toEqual({ text: 'Look', hasLostFiles: true });
});
