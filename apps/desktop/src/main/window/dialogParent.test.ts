/*
 * Checks how a dialog gets its window: a hidden one is shown first, and the wait for it ends by an
 * event or by the timeout. The tests build a fake window and the function under test with setUp,
 * after fake timers are installed, so the five-second default passes without real waiting.
 */
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createDialogParent } from './dialogParent.ts';

beforeEach(() => {
  vi.useFakeTimers();
});

async function setUp() {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  const dialogParent = createDialogParent({
    mainWindow: () => window,
    showWindow: () => window.show(),
  });
  return { window, dialogParent };
}

it('brings a hidden window up before a dialog opens on it', async () => {
  const { window, dialogParent } = await setUp();
  expect(await dialogParent()).toBe(window);
  expect(window.state).toMatchObject({ visible: true });
  expect(vi.getTimerCount()).toBe(0);
});

it('shows the window itself when nothing else does within five seconds', async () => {
  const { window, dialogParent } = await setUp();
  window.isStuck = true;
  const parent = dialogParent();
  // One millisecond short of the default 5000. The window is released just before the timeout, so
  // the show that follows the wait can work.
  await vi.advanceTimersByTimeAsync(4999);
  window.isStuck = false;
  await vi.advanceTimersByTimeAsync(1);
  expect(await parent).toBe(window);
  expect(window.state).toMatchObject({ visible: true, focused: true });
});

it('gives nothing when there is no window, or none any more', async () => {
  const { window, dialogParent } = await setUp();
  const none = createDialogParent({ mainWindow: () => null, showWindow: () => {} });
  expect(await none()).toBeNull();

  window.isStuck = true;
  const parent = dialogParent();
  // The 'closed' event ends the wait with no time passing, and the check of destroyed after it
  // gives null.
  window.close();
  expect(await parent).toBeNull();
});
