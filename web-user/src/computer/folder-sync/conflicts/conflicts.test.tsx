/*
 * Drives the conflict dialog through the app bus, as a caller would, with a fake sync port behind
 * it. `open` registers the sync feature, renders the host that shows dialogs and returns the
 * promise of the bus call, which settles only when the dialog is left or can't be opened. The
 * tests cover resolving several files across failures, a conflict that belongs to another
 * computer, what the two sides display, and the errors raised before a dialog appears.
 */
import type { ConflictDiff, SyncConflict, SyncPort } from '@qd/core/platform/sync.ts';
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { QuestionHost } from '#app/askInDialog.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { registerSync } from '../registerSync.tsx';

// The assertions look for English texts, so the language is set before each test.
beforeEach(() => initI18n({ initial: 'en' }));

const conflict = (id: string, path: string): SyncConflict => ({
  ...{ conflictId: id, syncFolderId: 'f1', projectId: 'p1', path, copyPath: `${path} (cloud)` },
  ...{ copySide: 'cloud', isBinary: false, status: 'open', createdAt: '' },
});
/**
 * `size` is independent of `text`, so a test can describe a binary side by its size alone, with
 * null as its text.
 */
const side = (text: string | null, size = 5) => ({
  ...{ exists: true, isBinary: false, size, truncated: false, text },
});
/**
 * By default the sides share the line "one" and differ in the second, "two" against "2". Fields
 * given by a test replace whole sides, since the spread is shallow.
 */
const diffOf = (fields: Partial<ConflictDiff>): ConflictDiff => ({
  ...{ conflictId: '', path: '', copyPath: '', isBinary: false, cloudUnavailable: false },
  ...{ local: side('one\ntwo'), cloud: side('one\n2') },
  ...fields,
});

/** Asks for the conflicts of project `p1`, whose folder is paused by them. */
function open(port: Partial<SyncPort>, projectId = 'p1') {
  // Only the project's name is answered, because the sync calls go to the port below and not to
  // the API.
  const { app: webApp } = startFakeSessionApp({
    answers: { 'project.GetProject': () => ({ name: ' tea-shop ' }) },
  });
  // Holds just the methods these tests reach, hence the cast. `port` is spread last so that a test
  // can replace any of them.
  const sync = {
    folders: async () => [
      { syncFolderId: 'f1', projectId: 'p1', status: 'paused', pauseReason: 'conflict' },
    ],
    conflictDiff: async () => diffOf({}),
    // Subscribing hands back a function that unsubscribes, so the fake must return one too.
    onEvent: () => () => {},
    ...port,
  } as SyncPort;
  // The port has to be in place before `registerSync` gets the app and before the provider passes
  // it on.
  const app = { ...webApp, platform: { ...webApp.platform, sync } };
  registerSync(app, { entries: false });
  render(
    <AppServicesProvider value={app}>
      <QuestionHost app={app} />
    </AppServicesProvider>,
  );
  // Returned without waiting: the call stays pending while the dialog is open, so waiting here
  // would block the test before it could click anything.
  return app.bus.call('sync.openConflicts', { projectId });
}

/**
 * The radio group is named after the file's path, which tells apart the equally labelled choices
 * of several files.
 */
const choose = (path: string, choice: string) =>
  fireEvent.click(
    within(screen.getByRole('radiogroup', { name: path })).getByRole('radio', { name: choice }),
  );
const apply = () => screen.getByRole<HTMLButtonElement>('button', { name: /Apply and resume/ });
/**
 * The async `act` lets the promises started by the click run on and their state updates render
 * before the test continues.
 */
const press = async (button: HTMLElement) => act(async () => void fireEvent.click(button));

it('applies what the user chose for each file, and goes on after a failure where it stopped', async () => {
  // Taken one by one by the calls after c1: c2 gets the first, c3 the second on the same press,
  // and c3 the third on the next press.
  const failures = ['CONFLICT_NOT_FOUND: 已处理', 'LOCAL_IO: 读写失败', 'CANCELLED: 用户取消'];
  const resolveConflict = vi.fn<SyncPort['resolveConflict']>(async (id) => {
    // c1 always succeeds. The others fail until the list is used up, so the fifth call is the
    // first one for c3 that succeeds.
    if (id !== 'c1' && failures.length > 0) throw new Error(failures.shift());
    return conflict(id, '');
  });
  const closed = open({
    conflicts: async () => [conflict('c1', 'a.ts'), conflict('c2', 'b.ts'), conflict('c3', 'c.ts')],
    resolveConflict,
  });
  await screen.findByText('tea-shop · Sync is paused for this project');
  await screen.findByText(/in these 3 files/);
  choose('a.ts', 'Keep local');
  choose('b.ts', 'Keep cloud');
  // Two of three files have a choice, which isn't enough: applying needs one for each file.
  expect(apply().disabled).toBe(true);
  choose('c.ts', 'Keep both');
  screen.getByText('Cloud version saved as c.ts (cloud)');

  await press(apply());
  await screen.findByText(/Couldn’t read or write files/);
  // Only c3 is left. c1 was resolved, and c2 went too, because a conflict that is no longer found
  // counts as done and doesn't stop the run. The file error on c3 does.
  expect(screen.getAllByRole('radiogroup')).toHaveLength(1);
  // The user has refused the host's own question, and knows it.
  await press(apply());
  expect(screen.queryByRole('alert')).toBeNull();
  // The failures are used up, so this press resolves c3, and with no file left the dialog closes
  // and `closed` settles.
  await press(apply());
  await closed;
  // c1 and c2 are sent once and never repeated, while c3 is sent on each of the three presses with
  // the choice it had from the start.
  expect(resolveConflict.mock.calls).toEqual([
    ...[
      ['c1', 'keep_local'],
      ['c2', 'keep_cloud'],
    ],
    ...[
      ['c3', 'keep_both'],
      ['c3', 'keep_both'],
      ['c3', 'keep_both'],
    ],
  ]);
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('lets a file on another computer only be kept both ways, whatever was chosen before that showed', async () => {
  // Held back by hand, so that the user can choose while it isn't yet known where the conflict is.
  const elsewhere = Promise.withResolvers<ConflictDiff>();
  void open({
    conflicts: async () => [conflict('c1', 'a.ts')],
    conflictDiff: () => elsewhere.promise,
  });
  await screen.findByText(/in this file\./);
  choose('a.ts', 'Keep local');
  expect(apply().disabled).toBe(false);
  // `useConflicts` keeps this rejection as the state of this one file, so the dialog stays open
  // and shows the reason beside it.
  await act(async () =>
    elsewhere.reject(new Error('CONFLICT_ON_OTHER_DEVICE: 冲突在另一台电脑上')),
  );
  await screen.findByText(/on your other computer/);
  // The earlier "Keep local" no longer counts once the file turns out to be elsewhere, though it
  // was accepted before.
  expect(apply().disabled).toBe(true);
  choose('a.ts', 'Keep cloud');
  expect(apply().disabled).toBe(true);
  choose('a.ts', 'Keep both');
  expect(apply().disabled).toBe(false);
});

// `sides` lists the local text first, then the cloud's. Each is the joined content of its lines,
// mark before text: the local side of "one, two" against "one, 2" reads "  one- 2+ two", and the
// cloud side has the marks swapped.
it.each<{ why: string; diff: Partial<ConflictDiff>; sides: [string, string] }>([
  { why: 'both versions', diff: {}, sides: ['  one- 2+ two', '  one+ 2- two'] },
  {
    why: 'what is here, while the cloud’s version isn’t',
    diff: { cloud: null, cloudUnavailable: true },
    sides: ['  one  two', 'The cloud version hasn’t been downloaded to this computer yet'],
  },
  {
    why: 'a deleted file beside what is left of it',
    diff: { local: { ...side(null, 0), exists: false } },
    sides: ['Deleted on this side', '+ one+ 2'],
  },
  {
    why: 'pictures by their size',
    diff: { isBinary: true, local: side(null, 1_536), cloud: side(null, 20_480) },
    sides: ['Binary file · 1.5 KB', 'Binary file · 20 KB'],
  },
  {
    why: 'equal versions',
    diff: { cloud: side('one\ntwo') },
    sides: ['(Same content)', '(Same content)'],
  },
])('shows $why', async ({ diff, sides }) => {
  void open({
    conflicts: async () => [conflict('c1', 'a.ts')],
    conflictDiff: async () => diffOf(diff),
  });
  const titles = [await screen.findByText('Local · this computer'), screen.getByText('Cloud')];
  // The content of a side is the element right after its title, so this also ties the order of the
  // markup to the test.
  expect(titles.map((title) => title.nextElementSibling!.textContent)).toEqual(sides);
});

it('says why there is nothing to resolve', async () => {
  const message = (error: unknown) => uiErrorText(error);
  // The only folder belongs to p1, so p2 finds none and the call rejects without opening a dialog.
  expect(await open({}, 'p2').catch(message)).toBe(
    'This project has no sync folder on this computer',
  );
  // This code isn't in the table of conflict errors, so the text has to come from the fallbacks
  // behind it.
  const folders = () => Promise.reject(new Error('HELPER_UNAVAILABLE: 没有就绪'));
  expect(await open({ folders }).catch(message)).toBe(
    'The local service isn’t ready. Try again shortly',
  );
});
