import { messageOf } from '@qd/core/messageOf.ts';
import type { TimerHandle } from '@qd/core/runtime.ts';
import { tr } from '../i18n.ts';
import { timers } from '../timers.ts';
import { recordFailure, type BackoffRecord } from './update-backoff.ts';
import { forgetFailures, type Offer, type UpdateRun, updateTexts } from './updateRun.ts';
import { compareVersions } from './version.ts';

/** The system's own part in an update: macOS tests a downloaded app before it takes it. */
export interface NativeStep {
  /** Both call back in a later turn than the system's event. */
  onReady: (listener: () => void) => void;
  onNotAvailable: (listener: () => void) => void;
  /** Ends a download that waits for this step. */
  abandon: (reason: string) => void;
  timeoutMs?: number;
  diagnose?: () => Promise<string[]>;
  clearCache?: () => Promise<void>;
  /** Where the user gets the installer by hand. */
  manualDownloadUrl?: (version: string) => string | undefined;
}

export interface PreparationOptions {
  run: UpdateRun;
  /** Without one a package is ready once it is downloaded. */
  native: NativeStep | undefined;
  currentVersion: string;
  /** Its result no longer counts. False: there was none. */
  abandonDownload: () => boolean;
}

/** Stands between a downloaded update and its installation. */
export interface Preparation {
  isReady: () => boolean;
  hasFailed: () => boolean;
  /** When it failed last; before all time if never. */
  failedAt: () => number;
  /** Takes up a failure that an earlier run of the app has left. */
  recall: () => void;
  /** Whether the feed still has the package of that failure, whose state is then shown again. */
  restore: (offer: Offer) => boolean;
  /** The feed has nothing newer any more. */
  forget: () => void;
  /** A download begins. */
  reset: () => void;
  /** The package is there. */
  start: () => void;
  isWaiting: () => boolean;
  fail: (reason: string) => void;
  clearCache: () => Promise<void>;
}

const PREPARE_TIMEOUT_MS = 180_000;

/**
 * What the system answers may come late, twice or never:
 *
 *   reset → (downloaded) start → ready
 *                          └───→ failed → (late answer) ready
 */
export function createPreparation(options: PreparationOptions): Preparation {
  const { run, native, currentVersion, abandonDownload } = options;
  const { board, backoff, now, log } = run;
  let isReady = !native;
  let hasFailed = false;
  let failedAt = -Infinity;
  /** The store forgets it once a package is there, which says nothing of this step. */
  let record: BackoffRecord | null = null;
  /** The package whose failure an earlier run has left, until the feed is read. */
  let recalledKey: string | null = null;
  let timer: TimerHandle | undefined;

  function stopTimer(): void {
    timers.clearTimeout(timer);
    timer = undefined;
  }

  function publishFailure(): void {
    const version = run.downloadedVersion ?? run.offer?.version;
    const downloadUrl = version && native?.manualDownloadUrl?.(version);
    board.publish({
      state: 'error',
      message: tr(updateTexts.prepare),
      during: 'prepare',
      ...(downloadUrl && { downloadUrl }),
    });
  }

  function countFailure({ key }: Offer): void {
    const known = [backoff.get(), record]
      .filter((own) => own?.key === key)
      .toSorted((a, b) => b!.failures - a!.failures);
    record = { ...recordFailure(known[0] ?? null, key, failedAt), prepare: true };
    backoff.set(record);
    log(`[updates] 同一更新连续失败 ${record.failures} 次（安装准备），自动重试退避`);
  }

  function fail(reason: string): void {
    stopTimer();
    if (hasFailed) return;
    hasFailed = true;
    failedAt = now();
    log(`[updates] 安装准备失败：${reason}`);
    if (run.offer) countFailure(run.offer);
    if (abandonDownload()) native?.abandon(reason);
    publishFailure();
    void logDiagnostics();
  }

  async function logDiagnostics(): Promise<void> {
    try {
      for (const line of (await native?.diagnose?.()) ?? []) log(`[updates] 诊断：${line}`);
    } catch (error) {
      log(`[updates] 收集诊断信息失败：${messageOf(error)}`);
    }
  }

  native?.onReady(() => {
    if (run.phase === 'download' && run.downloadedVersion === null) {
      log('[updates] 收到上次下载迟到的就绪信号，忽略');
      return;
    }
    log('[updates] 系统已备好安装');
    isReady = true;
    stopTimer();
    if (run.downloadedVersion === null) return;
    hasFailed = false;
    record = null;
    forgetFailures(run);
    board.publish({ state: 'downloaded', version: run.downloadedVersion });
  });
  native?.onNotAvailable(() => {
    if (timer !== undefined) fail('系统没有可安装的更新');
  });

  return {
    isReady: () => isReady,
    hasFailed: () => hasFailed,
    failedAt: () => failedAt,
    recall() {
      const stored = backoff.get();
      if (!stored?.prepare) return;
      const version = stored.key.split('|', 1)[0]!;
      // It has been installed since, perhaps by hand.
      if ((compareVersions(version, currentVersion) ?? 1) <= 0) return backoff.set(null);
      record = stored;
      recalledKey = stored.key;
      failedAt = stored.at;
      log(
        `[updates] 上次 ${version} 安装准备失败（连续 ${stored.failures} 次），等检查确认更新源仍是这个版本再恢复该状态`,
      );
    },
    restore({ key, version }) {
      if (recalledKey === null) return false;
      const isSame = recalledKey === key;
      recalledKey = null;
      if (!isSame) {
        record = null;
        failedAt = -Infinity;
        log('[updates] 更新源已不是上次安装准备失败的那个包，记录作废');
        return false;
      }
      log(`[updates] 更新源仍是上次安装准备失败的 ${version}，恢复该状态`);
      hasFailed = true;
      run.phase = 'download';
      publishFailure();
      return true;
    },
    forget() {
      if (recalledKey !== null) {
        log('[updates] 更新源已没有新版本，上次安装准备失败的记录作废');
      }
      recalledKey = null;
      record = null;
      hasFailed = false;
      failedAt = -Infinity;
    },
    reset() {
      stopTimer();
      hasFailed = false;
      isReady = !native;
    },
    start() {
      log('[updates] 下载完成，等系统校验');
      const timeoutMs = native?.timeoutMs ?? PREPARE_TIMEOUT_MS;
      const minutes = Math.round(timeoutMs / 60_000);
      timer = timers.setTimeout(
        () => fail(`下载完成后 ${minutes} 分钟内既没有就绪也没有报错`),
        timeoutMs,
      );
    },
    isWaiting: () => timer !== undefined,
    fail,
    async clearCache() {
      if (!native?.clearCache) return;
      try {
        await native.clearCache();
        log('[updates] 已清理更新缓存');
      } catch (error) {
        log(`[updates] 清理更新缓存失败：${messageOf(error)}`);
      }
    },
  };
}
