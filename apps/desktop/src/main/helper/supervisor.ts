import type { HelperEvent, HelperStatus } from '@qd/core/ipc/records.ts';
import type { TimerHandle } from '@qd/core/runtime.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import type { Supervisor } from '../localServices.ts';
import { isRecent } from '../recent.ts';
import { timers } from '../timers.ts';
import { briefError, HelperError, helperNotRunning } from './error.ts';
import { createEventBatch } from './eventBatch.ts';
import { createExecReconnect, type ReconnectReason } from './execReconnect.ts';
import { watchPulse } from './pulse.ts';
import { type HelperRun, type RunOptions, startRun } from './run.ts';
import type { HelperProcess } from './spawnHelper.ts';

export interface SupervisorOptions extends RunOptions {
  /** Null: this computer has no such program. */
  spawn: () => HelperProcess | null;
  /** Starts the program only to see whether it works here: one that ends at once isn't tried again. */
  probe: boolean;
  onStatus: (status: HelperStatus) => void;
  onEvents: (events: HelperEvent[]) => void;
}

const READY_TIMEOUT_MS = 30_000;
const SLOW_START_MS = 5000;
const KILL_GRACE_MS = 5000;
const BACKOFF_MAX_MS = 30_000;
const CRASH_WINDOW_MS = 60_000;
const CRASH_LIMIT = 5;

/**
 * Keeps the local execution program running for as long as the host lives.
 *
 *   stopped → starting → started ──→ restarting → starting …
 *                └──── exits ───┴──→ crashed, until the user restarts it
 *
 * One that no longer answers is ended, and so started again.
 *
 * Each process is a run of its own. What belongs to one that has ended changes nothing any more.
 */
export function createSupervisor(options: SupervisorOptions): Supervisor {
  const { probe, onStatus, log } = options;
  const events = createEventBatch(options.onEvents);
  const reconnect = createExecReconnect(log);
  let status: HelperStatus = { state: 'stopped' };
  let run: HelperRun | null = null;
  let lastId = 0;
  /** When it ended unexpectedly in the last minute. */
  let crashes: number[] = [];
  let restartTimer: TimerHandle | undefined;
  let endPulse = (): void => {};
  /** Whether the program works on this computer. */
  let worth: 'unknown' | 'works' | 'fails' = probe ? 'unknown' : 'works';
  /** What is to become of the process that runs now: `quit` ends it for good. */
  let wish: 'run' | 'restart' | 'quit' = 'run';

  function setStatus(next: HelperStatus): void {
    status = next;
    onStatus(next);
  }

  function start(): void {
    if (run || wish === 'quit' || worth === 'fails') return;
    timers.clearTimeout(restartTimer);
    wish = 'run';

    const process = spawn();
    if (!process) return setStatus({ state: 'unavailable' });
    const own = startRun(process, options, {
      nextId: () => (lastId += 1),
      onEvent: events.add,
      onInitialised: () => {
        worth = 'works';
      },
      onTokenRecovered: () => reconnectExec('token_recovered'),
    });
    run = own;
    setStatus({ state: 'starting' });
    process.onExit((code, signal) => onExit(own, `code=${code} signal=${signal}`));
    own.ready.then(
      (version) => {
        if (run !== own) return;
        setStatus({ state: 'started', ...(version !== undefined && { version }) });
        endPulse = watchPulse(
          () => own.request('helper.ping'),
          () => {
            log('[helper] 没有回应，结束后重新启动');
            void terminate(process);
          },
        );
      },
      (error: unknown) => {
        if (run !== own) return;
        log(`[helper] 初始化失败：${briefError(error)}`);
        void terminate(process);
      },
    );
  }

  function spawn(): HelperProcess | null {
    try {
      return options.spawn();
    } catch (error) {
      log(`[helper] 启动失败：${briefError(error)}`);
      return null;
    }
  }

  function onExit(own: HelperRun, how: string): void {
    run = null;
    endPulse();
    // Before the requests fail: the page should know what led there.
    events.flush();
    own.close();
    if (wish !== 'run') return setStatus({ state: 'stopped' });

    log(`[helper] 意外退出 ${how}`);
    if (worth === 'unknown') {
      worth = 'fails';
      return setStatus({ state: 'unavailable' });
    }
    const now = Date.now();
    crashes = [...crashes.filter((at) => isRecent(at, CRASH_WINDOW_MS, now)), now];
    const delayMs = restartDelayMs(crashes.length);
    if (delayMs === null) {
      return setStatus({ state: 'crashed', error: '短时间内多次退出，已停止自动重启' });
    }
    restartTimer = timers.setTimeout(start, delayMs);
    setStatus({ state: 'restarting' });
  }

  function reconnectExec(reason: ReconnectReason): void {
    const isReady = status.state === 'started' && wish === 'run';
    const notReady = wish === 'run' ? status.state : 'stopping';
    reconnect(reason, run && isReady ? run : { notReady });
  }

  return {
    start,
    status: () => status,
    async request(method, params) {
      if (status.state !== 'crashed') start();
      const own = run;
      if (!own) {
        if (status.state !== 'crashed') throw helperNotRunning();
        throw new HelperError('HELPER_UNAVAILABLE', 'helper 多次崩溃，请重启');
      }

      const since = Date.now();
      await withTimeout(timers, own.ready, READY_TIMEOUT_MS, () => {
        const seconds = READY_TIMEOUT_MS / 1000;
        const where = `卡在 ${own.stage ?? '未知'}，状态 ${status.state}`;
        log(`[helper] ${method} 等待就绪超过 ${seconds} 秒，放弃这次请求（${where}）`);
        return new HelperError('HELPER_NOT_READY', `helper ${seconds} 秒内没有就绪`);
      });
      const waitedMs = Date.now() - since;
      if (waitedMs >= SLOW_START_MS) log(`[helper] ${method} 等待就绪 ${waitedMs}ms`);
      return own.request(method, params);
    },
    async restart() {
      if (wish === 'quit') throw new HelperError('HELPER_UNAVAILABLE', '应用正在退出');
      crashes = [];
      if (worth === 'fails') worth = 'unknown';
      timers.clearTimeout(restartTimer);
      if (run) {
        wish = 'restart';
        await terminate(run.process);
      }
      start();
    },
    reconnectExec,
    authChanged: () => run?.authChanged(),
    async stop(timeoutMs = 5000) {
      wish = 'quit';
      timers.clearTimeout(restartTimer);
      if (!run) return;

      const { process } = run;
      endPulse();
      run.quiet();
      // It ends with its input as well, should it not hear of this.
      run.request('helper.shutdown', { mode: 'now' }).catch(() => {});
      process.end();
      const exit = new Promise<void>((resolve) => process.onExit(() => resolve()));
      await withTimeout(timers, exit, timeoutMs, () => new Error('It ignores the shutdown.')).catch(
        () => terminate(process),
      );
      events.flush();
    },
  };
}

/** The wait after so many crashes within a minute. Null: trying again would not help. */
function restartDelayMs(crashCount: number): number | null {
  if (crashCount >= CRASH_LIMIT) return null;
  return Math.min(BACKOFF_MAX_MS, 1000 * 2 ** (crashCount - 1));
}

/** Resolves when the process has ended, which it may refuse to do by itself. */
function terminate(process: HelperProcess): Promise<void> {
  return new Promise((resolve) => {
    const timer = timers.setTimeout(() => process.kill('SIGKILL'), KILL_GRACE_MS);
    process.onExit(() => {
      timers.clearTimeout(timer);
      resolve();
    });
    process.kill();
  });
}
