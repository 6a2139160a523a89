import { messageOf } from '@qd/core/messageOf.ts';
import { tr } from '../i18n.ts';
import type { Preparation } from './preparation.ts';
import { backoffRemaining, recordFailure } from './update-backoff.ts';
import { failedStep, type UpdateRun, updateTexts } from './updateRun.ts';

export interface DownloadsOptions {
  run: UpdateRun;
  preparation: Preparation;
  auto: () => { check: boolean; download: boolean };
}

export interface Downloads {
  isRunning: () => boolean;
  /** For the user, who need not wait. Joins the download that runs. */
  start: () => Promise<void>;
  /** For the clock: only if the user wants that. `isManual`: he has asked for the check before. */
  startAutomatically: (isManual: boolean) => void;
  /** How long the offered package has to rest after its failures. */
  restMs: () => number;
  /** Lets the result of the download that runs count no more. False: there is none. */
  abandon: () => boolean;
}

export function createDownloads({ run, preparation, auto }: DownloadsOptions): Downloads {
  const { updater, board, backoff, now, log } = run;
  /** The one that runs: an object of its own, so that an abandoned one finds itself replaced. */
  let current: { result: Promise<void> } | null = null;

  function start(): Promise<void> {
    if (current) return current.result;
    if (!run.offer || board.current().state === 'downloaded') {
      return Promise.reject(new Error(tr(updateTexts.noUpdate)));
    }
    // What failed may still show as a required update.
    const retryOf = failedStep(board.current()) ?? failedStep(board.published());
    run.phase = 'download';
    run.downloadedVersion = null;
    preparation.reset();
    board.publish({ state: 'downloading', version: run.offer.version, percent: 0 });

    const own = { result: Promise.resolve() };
    current = own;
    own.result = fetchPackage(() => current === own, retryOf).finally(() => {
      if (current === own) current = null;
    });
    return own.result;
  }

  async function fetchPackage(isCurrent: () => boolean, retryOf: string | null): Promise<void> {
    let key: string | null = null;
    try {
      if (retryOf === 'prepare' || retryOf === 'download') await readFeedAgain(retryOf);
      // The feed has taken the update back, which shows already.
      if (!run.offer || !isCurrent()) return;
      board.publish({ state: 'downloading', version: run.offer.version, percent: 0 });
      key = run.offer.key;
      await updater.download();
    } catch (error) {
      if (!isCurrent() || preparation.hasFailed()) return;
      log(`[updates] 下载失败：${messageOf(error)}`);
      if (key !== null) countFailure(key);
      const message = tr(updateTexts.download);
      board.publish({ state: 'error', message, during: 'download' });
      throw new Error(message, { cause: error });
    }
  }

  /** The package may have failed because the feed has another one by now. */
  async function readFeedAgain(retryOf: 'prepare' | 'download'): Promise<void> {
    if (retryOf === 'prepare') {
      log('[updates] 安装准备失败后重试：清理更新缓存、重读更新源、重新下载');
      await preparation.clearCache();
    } else {
      log('[updates] 下载失败后重试：重读更新源、重新下载');
    }
    await updater.check();
  }

  function countFailure(key: string): void {
    const record = recordFailure(backoff.get(), key, now());
    backoff.set(record);
    log(`[updates] 同一更新连续下载失败 ${record.failures} 次，自动重试退避`);
  }

  const restMs = (): number =>
    run.offer ? backoffRemaining(backoff.get(), run.offer.key, now()) : 0;

  return {
    isRunning: () => current !== null,
    start,
    startAutomatically(isManual) {
      const { check, download } = auto();
      const { state } = board.current();
      const isWaiting = state === 'available' || state === 'required';
      if (!check || !download || !isWaiting || (!isManual && restMs() > 0)) return;
      // The status tells of a failure.
      start().catch(() => {});
    },
    restMs,
    abandon() {
      const wasRunning = current !== null;
      current = null;
      return wasRunning;
    },
  };
}
