import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { HelperStatus } from '@qd/core/ipc/records.ts';
import { createQuitControl } from './quitControl.ts';

/** A computer on which session s1 is busy. */
async function startControl({ isPageReady = true } = {}) {
  const { app, openWindow } = createFakeShell();
  await app.whenReady();
  const window = openWindow({ partition: 'persist:main', width: 1, height: 1 });
  const done: string[] = [];
  const local = { busy: true, handoffs: [] as string[], hasUpdate: false };
  const request = async (method: string) =>
    method === 'harness.running'
      ? { sessions: [{ sessionId: 's1', busy: local.busy }, 'odd'] }
      : { handoffs: local.handoffs.map((status) => ({ status })) };
  const control = createQuitControl({
    app,
    helper: { status: (): HelperStatus => ({ state: 'started' }), request },
    updates: {
      installPending: () => local.hasUpdate,
      installNow: () => done.push('install'),
      waitingForTasks: (ids) => done.push(`waiting ${ids.join()}`),
      cancelPendingInstall: () => done.push('no install'),
    },
    windows: {
      current: () => window,
      isPageReady: () => isPageReady,
      show: () => done.push('show'),
    },
    emit: (channel, payload) => done.push(`${channel} ${JSON.stringify(payload)}`),
    log: () => {},
  });
  return { app, window, control, local, done };
}

const QUESTION = ['show', 'app:quitRequested {"sessionIds":["s1"]}'];

beforeEach(() => {
  vi.useFakeTimers();
});

it('quits by itself once the session and every move of a task are done', async () => {
  const { app, control, local, done } = await startControl();
  app.quit();
  await vi.advanceTimersByTimeAsync(0);
  control.reply('whenDone');
  Object.assign(local, { busy: false, handoffs: ['resumed', 'failed', 'copying'] });
  await vi.advanceTimersByTimeAsync(6000);
  expect([app.exitCode, control.isQuitting()]).toEqual([null, false]);

  local.handoffs.pop();
  await vi.advanceTimersByTimeAsync(3000);
  expect([app.exitCode, control.isQuitting()]).toEqual([0, true]);
  expect(done).toEqual([...QUESTION, 'waiting s1', 'waiting ']);
});

it('installs the update that waits, unless the user calls the quit off', async () => {
  const { app, control, local, done } = await startControl();
  local.hasUpdate = true;
  app.quit();
  await vi.advanceTimersByTimeAsync(0);
  control.reply('cancel');
  expect(done.splice(0)).toEqual([...QUESTION, 'no install']);

  app.quit();
  await vi.advanceTimersByTimeAsync(0);
  local.busy = false;
  control.reply('whenDone');
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual([...QUESTION, 'waiting ', 'install']);
  expect(app.exitCode).toBeNull();
});

it('lets the user quit while a restart waits for a command that never ends', async () => {
  const { app, control, local, done } = await startControl();
  local.hasUpdate = true;
  control.beforeInstall();
  await vi.advanceTimersByTimeAsync(0);
  app.quit();
  await vi.advanceTimersByTimeAsync(3000);
  expect(done.splice(0)).toEqual(['waiting s1', ...QUESTION]);
  local.hasUpdate = false;
  control.reply('now');
  await vi.advanceTimersByTimeAsync(0);
  expect([app.exitCode, done]).toEqual([0, ['no install']]);
});

it('quits over what the page has not sent yet only when the user agrees', async () => {
  const { app, window, control, local, done } = await startControl();
  let answer = Promise.withResolvers<boolean>();
  window.page.isUnsaved = true;
  window.page.onUnsaved(() => {
    done.push('ask');
    return answer.promise;
  });
  local.busy = false;
  async function quit(mayLose: boolean): Promise<void> {
    answer = Promise.withResolvers();
    app.quit();
    await vi.advanceTimersByTimeAsync(0);
    // Impatient, the user presses the window's button once more.
    app.quit();
    answer.resolve(mayLose);
    await vi.advanceTimersByTimeAsync(0);
  }
  await quit(false);
  expect([app.exitCode, control.isQuitting(), done.splice(0)]).toEqual([
    null,
    false,
    ['ask', 'no install'],
  ]);
  // The sessions here count again.
  local.busy = true;
  await quit(true);
  expect([app.exitCode, done.splice(0)]).toEqual([null, [...QUESTION, ...QUESTION]]);
  control.reply('now');
  await vi.advanceTimersByTimeAsync(0);
  expect([app.exitCode, done]).toEqual([0, ['no install', 'ask']]);
});

it('asks nobody while the interface loads', async () => {
  const { app, done } = await startControl({ isPageReady: false });
  app.quit();
  await vi.advanceTimersByTimeAsync(0);
  expect([app.exitCode, done]).toEqual([0, []]);
});

it('holds an install for the busy session, and asks again after one that failed', async () => {
  const { app, control, local, done } = await startControl();
  local.hasUpdate = true;
  expect(control.beforeInstall()).toBe(false);
  await vi.advanceTimersByTimeAsync(0);
  local.busy = false;
  await vi.advanceTimersByTimeAsync(3000);
  expect(done.splice(0)).toEqual(['waiting s1', 'waiting ', 'install']);
  expect(control.beforeInstall()).toBe(true);

  // The system refuses to replace the app, which has begun to quit by then.
  app.on('will-quit', ({ prevent }) => prevent());
  app.quit();
  await vi.advanceTimersByTimeAsync(0);
  expect(control.isQuitting()).toBe(true);
  control.installFailed();
  expect([control.isQuitting(), done.splice(0)]).toEqual([false, ['show']]);

  local.busy = true;
  app.quit();
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toEqual(QUESTION);
});
