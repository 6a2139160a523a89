import { isRecord } from '@qd/core/json.ts';
import type { App } from '@qd/shell/app.ts';
import type { Emit } from '../ipc/ipc.ts';
import type { LocalServices, Supervisor } from '../localServices.ts';
import type { Log } from '../log/fileLog.ts';
import { createQuitGuard, type QuitGuard, type QuitGuardOptions } from './quitGuard.ts';
import type { WindowKeeper } from '../window/windowKeeper.ts';

export interface QuitControlOptions {
  app: Pick<App, 'on' | 'quit'>;
  helper: Pick<Supervisor, 'status' | 'request'>;
  updates: Pick<
    LocalServices['updates'],
    'installPending' | 'installNow' | 'waitingForTasks' | 'cancelPendingInstall'
  >;
  windows: Pick<WindowKeeper, 'current' | 'isPageReady' | 'show'>;
  emit: Emit;
  log: Log;
}

/** The quit guard together with the update that may be waiting to be installed. */
export interface QuitControl extends Pick<QuitGuard, 'reply' | 'busy'> {
  /** Whether an update may be installed now. False: the guard installs it once it may. */
  beforeInstall: () => boolean;
  /** The app still runs after an install, so it is as if nobody had quit. */
  installFailed: () => void;
  /** The update stays downloaded. */
  cancelInstall: () => void;
  /** Whether a quit has begun, so that closing the window really closes it. */
  isQuitting: () => boolean;
}

/** Has every quit of the app pass the guard, who asks the interface, and then the page that would go. */
export function createQuitControl(options: QuitControlOptions): QuitControl {
  const { app, helper, updates, windows, emit, log } = options;
  let isQuitting = false;
  let page: 'unasked' | 'asked' | 'may go' = 'unasked';

  const guard = createQuitGuard({
    ...localTasks(helper),
    ask(sessionIds) {
      if (!windows.isPageReady()) return false;
      windows.show();
      emit('app:quitRequested', { sessionIds });
      return true;
    },
    quit: () => (updates.installPending() ? updates.installNow() : app.quit()),
    onWaiting: updates.waitingForTasks,
    log,
  });
  app.on('before-quit', ({ prevent }) => {
    const isFree = guard.beforeQuit();
    if (isFree && page === 'unasked') void askPage();
    if (isFree && page === 'may go') isQuitting = true;
    else prevent();
  });

  /** Nobody else closes its window without asking it. */
  async function askPage(): Promise<void> {
    page = 'asked';
    const mayGo = (await windows.current()?.page.mayUnload()) ?? true;
    page = mayGo ? 'may go' : 'unasked';
    if (mayGo) return app.quit();
    guard.reset();
    updates.cancelPendingInstall();
  }

  return {
    reply(action) {
      // Who quits now wants no restart. The new version starts with the next one.
      if (action !== 'whenDone') updates.cancelPendingInstall();
      guard.reply(action);
    },
    busy: guard.busy,
    beforeInstall: () => guard.beforeQuit({ confirmed: true }),
    installFailed() {
      isQuitting = false;
      page = 'unasked';
      guard.reset();
      windows.show();
    },
    cancelInstall() {
      guard.cancelWait();
      updates.cancelPendingInstall();
    },
    isQuitting: () => isQuitting,
  };
}

/** What quitting would cut off, as the local execution program tells it. */
function localTasks(
  helper: QuitControlOptions['helper'],
): Pick<QuitGuardOptions, 'helperRunning' | 'running' | 'activeHandoffs'> {
  async function list(method: string, field: string): Promise<Record<string, unknown>[]> {
    const answer = await helper.request(method);
    const items = isRecord(answer) ? answer[field] : [];
    return Array.isArray(items) ? items.filter(isRecord) : [];
  }

  return {
    helperRunning: () => helper.status().state === 'started',
    async running() {
      const sessions = await list('harness.running', 'sessions');
      return sessions.map(({ sessionId, busy }) => ({
        sessionId: String(sessionId),
        busy: busy === true,
      }));
    },
    async activeHandoffs() {
      const handoffs = await list('handoff.status', 'handoffs');
      return handoffs.filter(({ status }) => status !== 'resumed' && status !== 'failed').length;
    },
  };
}
