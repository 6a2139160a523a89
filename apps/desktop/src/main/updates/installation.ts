/*
 * Takes a downloaded update through the restart. `install` asks `beforeInstall` and either goes on
 * to `installNow` or leaves the request pending, to be finished by `installNow` or dropped by
 * `cancelPendingInstall`. The status board decides what is allowed and shows each step; a timer
 * calls `fail` if the app is still running afterwards.
 */
import { tr } from '../i18n.ts';
import type { Updates } from '../localServices.ts';
import type { Downloads } from './downloads.ts';
import type { Preparation } from './preparation.ts';
import { failedStep, type UpdateRun, updateTexts } from './updateRun.ts';

export interface InstallationOptions {
  run: UpdateRun;
  downloads: Downloads;
  preparation: Preparation;
  beforeInstall: () => boolean;
  onInstallFailed: () => void;
}

export interface Installation extends Pick<
  Updates,
  'install' | 'installPending' | 'installNow' | 'waitingForTasks' | 'cancelPendingInstall'
> {
  fail: (reason: string) => void;
}

const INSTALL_TIMEOUT_MS = 30_000;

/** Restarts the app into the new version, once the tasks on this computer allow it. */
export function createInstallation(options: InstallationOptions): Installation {
  const { run, downloads, preparation, beforeInstall, onInstallFailed } = options;
  const { updater, board, log } = run;
  let isPending = false;
  let timer: NodeJS.Timeout | undefined;

  // After a failed install the status is an error without a version, so the version comes from the
  // run: the downloaded one, or else the offered one. In other states there is nothing to install.
  function readyVersion(): string | undefined {
    const status = board.current();
    if (status.state === 'downloaded') return status.version;
    if (failedStep(status) !== 'install') return undefined;
    return run.downloadedVersion ?? run.offer?.version;
  }

  function installNow(): void {
    isPending = false;
    const version = readyVersion();
    if (version) board.publish({ state: 'downloaded', version, restart: 'restarting' });
    run.phase = 'install';
    log(`[updates] 退出并安装 ${version ?? ''}`);
    // A repeated call starts the countdown anew, so an earlier timer can't report a failure too
    // soon. With `unref` the timer doesn't keep the process alive by itself.
    clearTimeout(timer);
    timer = setTimeout(() => fail('退出并安装后 30 秒应用仍在运行'), INSTALL_TIMEOUT_MS).unref();
    updater.quitAndInstall();
  }

  // Stops the timer first, so that a failure reported from elsewhere isn't followed by a second
  // one after 30 seconds.
  function fail(reason: string): void {
    clearTimeout(timer);
    log(`[updates] 安装失败：${reason}`);
    isPending = false;
    updater.cancelRestart();
    board.publish({ state: 'error', message: tr(updateTexts.install), during: 'install' });
    onInstallFailed();
  }

  return {
    install() {
      const isRetry = failedStep(board.current()) === 'install';
      if (!isRetry && board.current().state !== 'downloaded') {
        throw new Error(tr(updateTexts.notDownloaded));
      }
      // The prepared package is gone, so a retry begins with the download. Nothing is marked as
      // pending here.
      if (isRetry && !preparation.isReady()) {
        // The status tells of a failure.
        downloads.start().catch(() => {});
        return;
      }
      if (beforeInstall()) return installNow();
      isPending = true;
      log('[updates] 安装先交给退出拦截（查本机任务），任务结束后安装并重启');
    },
    installPending: () => isPending,
    installNow,
    waitingForTasks(waitingFor) {
      const version = readyVersion();
      if (!isPending || !version) return;
      board.publish({ state: 'downloaded', version, restart: 'waiting', waitingFor });
    },
    cancelPendingInstall() {
      if (!isPending) return;
      isPending = false;
      const status = board.current();
      // Takes the waiting note off a downloaded update by publishing it without `restart`. Any
      // other status is only sent again.
      if (status.state === 'downloaded' && status.restart) {
        board.publish({ state: 'downloaded', version: status.version });
      } else {
        board.repeat();
      }
    },
    fail,
  };
}
