import { expect, it, vi } from 'vitest';
import type { AppWindow } from '../window.ts';
import { createFakeShell, type FakeShell } from './fakeShell.ts';

const size = { partition: 'persist:main', width: 1280, height: 820 };

async function readyShell(): Promise<FakeShell> {
  const shell = createFakeShell();
  await shell.app.whenReady();
  return shell;
}

/** Notes the order of everything that quitting tells. */
function watchQuit(shell: FakeShell, window: AppWindow): string[] {
  const told: string[] = [];
  for (const type of ['before-quit', 'will-quit', 'all-closed'] as const) {
    shell.app.on(type, () => told.push(type));
  }
  for (const type of ['close', 'closed'] as const) window.on(type, () => told.push(type));
  return told;
}

it('quits in order: asks the app, closes the windows, tells the end', async () => {
  const shell = await readyShell();
  const told = watchQuit(shell, shell.openWindow(size));

  shell.app.quit();
  await vi.waitFor(() => expect(shell.app.exitCode).toBe(0));

  expect(told).toEqual(['before-quit', 'close', 'closed', 'will-quit']);
});

it('lets each step refuse the quit, and the host end a quit that it held', async () => {
  const shell = await readyShell();
  const window = shell.openWindow(size);
  const told = watchQuit(shell, window);

  const allowQuit = shell.app.on('before-quit', (event) => event.prevent());
  shell.app.quit();
  allowQuit();
  const allowClose = window.on('close', (event) => event.prevent());
  shell.app.quit();
  await Promise.resolve();
  allowClose();
  expect(told).toEqual(['before-quit', 'before-quit', 'close']);
  expect(window.destroyed).toBe(false);

  shell.app.on('will-quit', (event) => event.prevent());
  shell.app.quit();
  await vi.waitFor(() => expect(told.at(-1)).toBe('will-quit'));
  expect(shell.app.exitCode).toBeNull();
  shell.app.exit(0);
  expect(shell.app.exitCode).toBe(0);
});

it('closes the window when its refusal turns into a quit that may go on', async () => {
  const shell = await readyShell();
  const window = shell.openWindow(size);
  let isQuitting = false;
  shell.app.on('before-quit', () => {
    isQuitting = true;
  });
  window.on('close', (event) => {
    if (isQuitting) return;
    event.prevent();
    shell.app.quit();
  });

  window.close();
  await vi.waitFor(() => expect(shell.app.exitCode).toBe(0));
});

it('tells of the last window only when no quit closed it', async () => {
  const shell = await readyShell();
  const told = watchQuit(shell, shell.openWindow(size));

  shell.windows[0]!.close();
  await vi.waitFor(() => expect(told).toEqual(['close', 'closed', 'all-closed']));
});

it('does what the system has to do in a later turn', async () => {
  const shell = await readyShell();
  const window = shell.openWindow(size);
  window.show();
  expect(window.state.visible).toBe(false);
  await Promise.resolve();
  expect(window.state.visible).toBe(true);
});

it('gives calls the sender, copies of the arguments, and failures as their message alone', async () => {
  const shell = await readyShell();
  const { page } = shell.openWindow(size);
  const handler = vi.fn(() => Promise.reject(new RangeError('CANCELLED: 已取消')));
  shell.handle('files:stat', handler);

  const evil = { url: 'https://evil.test/', origin: 'https://evil.test', parent: page.mainFrame };
  await expect(page.invokeFrom(evil, 'files:stat', null, undefined)).rejects.toThrow(
    /^CANCELLED: 已取消$/,
  );
  expect(handler).toHaveBeenCalledWith({ page, frame: evil }, null, undefined);
});
