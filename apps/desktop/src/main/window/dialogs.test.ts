/*
 * Checks how the main window is brought up for dialogs and how dropAll ends what the present user
 * has been asked. What parent returns keeps the abort signal that was current when parent was
 * called, so dropAll is tried at two moments: during the wait for the window, and with dialogs
 * open. Fake timers carry the five-second wait.
 */
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createDialogs } from './dialogs.ts';

beforeEach(() => {
  vi.useFakeTimers();
});

async function setUp() {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  const { parent, dropAll } = createDialogs({
    mainWindow: () => window,
    showWindow: () => window.show(),
  });
  return { window, dialogParent: parent, dropAll };
}

it('brings a hidden window up before a dialog opens on it', async () => {
  const { window, dialogParent } = await setUp();
  expect(await dialogParent()).not.toBeNull();
  expect(window.state).toMatchObject({ visible: true });
  expect(vi.getTimerCount()).toBe(0);
});

it('shows the window itself when nothing else does within five seconds', async () => {
  const { window, dialogParent } = await setUp();
  window.isStuck = true;
  const parent = dialogParent();
  await vi.advanceTimersByTimeAsync(4999);
  window.isStuck = false;
  await vi.advanceTimersByTimeAsync(1);
  expect(await parent).not.toBeNull();
  expect(window.state).toMatchObject({ visible: true, focused: true });
});

it('gives nothing when there is no window, or none any more', async () => {
  const { window, dialogParent } = await setUp();
  const none = createDialogs({ mainWindow: () => null, showWindow: () => {} });
  expect(await none.parent()).toBeNull();

  window.isStuck = true;
  const parent = dialogParent();
  window.close();
  expect(await parent).toBeNull();
});

it('leaves no dialog to the next user, nor an answer', async () => {
  const { window, dialogParent, dropAll } = await setUp();
  window.isStuck = true;
  const early = dialogParent();
  // This doesn't end the wait, which runs its full 5000 ms. The signal was taken at the start of
  // the call, so the result is null although the window still exists.
  dropAll();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await early).toBeNull();

  window.isStuck = false;
  // dropAll has put a new controller in place, so this call isn't cut off by the earlier abort.
  const dialogs = await dialogParent();
  const question = { kind: 'question', message: 'Allow?', buttons: ['Yes', 'No'] } as const;
  const asked = dialogs!.ask({ ...question, defaultButton: 1, cancelButton: 1 });
  const picked = dialogs!.pickFolder();
  dropAll();
  // An aborted question answers with its cancelButton, here 1, as if the user had declined.
  expect(await asked).toBe(1);
  expect(window.questions).toEqual([]);
  // The folder request gets no signal and can still be answered after dropAll, but the choice is
  // then replaced by null.
  window.folderRequests[0]!.choose('/work');
  expect(await picked).toBeNull();
});
