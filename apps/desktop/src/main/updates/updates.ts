/*
 * Joins the parts of an update into one state machine and decides which step may follow which.
 * Calls from the app come in through the returned object and start work on the updater; its
 * answers come back as events, whose handlers change the shared `run` and publish a status on the
 * board. Checks by the user and by the clock take the same path, but only the latter are held back
 * by settings, intervals and rests. After a failed preparation the feed is read quietly, so the
 * error stays visible until there is something better to tell.
 */
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import { tr } from '../i18n.ts';
import type { Updates } from '../localServices.ts';
import type { Log } from '../log/fileLog.ts';
import { isRecent } from '../recent.ts';
import { createDownloads } from './downloads.ts';
import { createInstallation } from './installation.ts';
import { createPreparation, type NativeStep } from './preparation.ts';
import { createStatusBoard } from './statusBoard.ts';
import { type BackoffStore, memoryBackoffStore, updateKey } from './update-backoff.ts';
import { failedStep, forgetFailures, type UpdateRun, updateTexts } from './updateRun.ts';
import type { FoundUpdate, Updater } from './updater.ts';
import { compareVersions } from './version.ts';
import { createMinimumVersion, type VersionPolicy } from './versionPolicy.ts';

export interface UpdatesOptions {
  updater: Updater;
  currentVersion: string;
  emit: (status: UpdateStatus) => void;
  log: Log;
  /** What may happen unasked. */
  auto: () => { check: boolean; download: boolean };
  /** Whether the app may quit now. False: `installNow` is called once it may. */
  beforeInstall: () => boolean;
  onInstallFailed: () => void;
  versionPolicy: () => Promise<VersionPolicy | null>;
  backoff?: BackoffStore;
  native?: NativeStep;
  now?: () => number;
}

/**
 * Holds for scheduled checks only, and not after a failed step.
 */
const CHECK_MIN_INTERVAL_MS = 60_000;
/**
 * How long a failed preparation is left alone before a scheduled check retries it or looks for
 * another package.
 */
const PREPARE_AUTO_RETRY_MS = 1_800_000;

/**
 * Keeps the app up to date.
 *
 *   idle → checking → available → downloading → downloaded → (the app starts anew)
 *             │       or required     │             └ waits for the tasks on this computer
 *             └─ not-available        └─ preparing, on macOS
 *
 * Each step may end in an error, from which the same step goes on.
 */
export function createUpdates(options: UpdatesOptions): Updates {
  const { updater, currentVersion, log, auto, now = Date.now } = options;
  const backoff = options.backoff ?? memoryBackoffStore();
  const minimum = createMinimumVersion({ ...options, now });
  // `requiredOffer` reads `run`, which is declared after this. That works because it returns early
  // as long as no minimum is known, and none is during the setup.
  const board = createStatusBoard({ required: requiredOffer, emit: options.emit, log });
  const run: UpdateRun = {
    updater,
    board,
    backoff,
    now,
    log,
    phase: 'check',
    offer: null,
    downloadedVersion: null,
  };
  const preparation = createPreparation({
    run,
    native: options.native,
    currentVersion,
    // Preparation and downloads need each other. The arrow function looks up `downloads` only when
    // called, so it must not be called before the next statement has run.
    abandonDownload: () => downloads.abandon(),
  });
  const downloads = createDownloads({ run, preparation, auto });
  const installation = createInstallation({ ...options, run, downloads, preparation });

  let checking: Promise<UpdateStatus> | null = null;
  /** The user waits for the check that runs. */
  let isManual = false;
  // Makes sure the first check is never taken for a recent repetition.
  let lastCheckAt = -Infinity;
  let probing: Promise<void> | null = null;

  /** The version on offer, when only that still reaches the service's minimum. */
  function requiredOffer(): string | null {
    const required = minimum.get();
    if (required === null || !run.offer) return null;
    const { version } = run.offer;
    // A version that can't be compared counts as too old. With the minimum 1.3.0, an offer of
    // 1.3.0 gives 0 and is required, while 1.2.5 gives -1 and isn't.
    return (compareVersions(version, required) ?? -1) >= 0 ? version : null;
  }

  // Returns the current status where a check would disturb a later step, joins a check that is
  // already running, and otherwise starts one. The promise doesn't reject for a feed that can't be
  // read: `readFeed` turns that into a status.
  function check(isBackground: boolean): Promise<UpdateStatus> {
    const status = board.current();
    const failed = failedStep(status);
    const isPastChecking =
      downloads.isRunning() ||
      status.state === 'downloading' ||
      status.state === 'downloaded' ||
      // Those two go on by another download or install.
      failed === 'install' ||
      failed === 'prepare';
    if (isPastChecking) return Promise.resolve(status);
    if (checking) {
      // A user who joins a scheduled check makes it theirs, so a found package isn't held back by
      // its rest. A scheduled check that joins theirs changes nothing.
      isManual ||= !isBackground;
      return checking;
    }
    const hasJustChecked = isRecent(lastCheckAt, CHECK_MIN_INTERVAL_MS, now());
    if (isBackground && hasJustChecked && failed === null) return Promise.resolve(status);

    lastCheckAt = now();
    run.phase = 'check';
    isManual = !isBackground;
    board.publish({ state: 'checking' });
    // `isManual` has to last until the feed has answered, since `onFound` reads it. Both are reset
    // on failure too, or later checks would join a finished one.
    checking = readFeed().finally(() => {
      checking = null;
      isManual = false;
    });
    return checking;
  }

  async function readFeed(): Promise<UpdateStatus> {
    try {
      // Comes before the feed, so that an offer is judged by the latest minimum known.
      await minimum.refresh(isManual);
      logTooOldOffer();
      // Asked again here because a download may have begun while the policy was being fetched.
      if (!downloads.isRunning()) await updater.check();
      // The minimum may have changed what this state means.
      board.publish(board.published());
    } catch (error) {
      log(`[updates] 检查失败：${messageOf(error)}`);
      if (!downloads.isRunning()) publishError('check');
    }
    return board.current();
  }

  function logTooOldOffer(): void {
    const required = minimum.get();
    if (required !== null && run.offer && requiredOffer() === null) {
      log(`[updates] 更新源的版本 ${run.offer.version} 低于最低版本 ${required}`);
    }
  }

  /** After a failed preparation: looks quietly whether the feed has another package by now. */
  function probe(): Promise<void> {
    // In a later turn: by then it is known that nobody has asked for what the feed says.
    probing ??= Promise.resolve()
      .then(updater.check)
      .catch((error: unknown) => {
        log(`[updates] 安装准备失败后重读更新源失败：${messageOf(error)}`);
      })
      .finally(() => {
        probing = null;
        // `onFound` has run by now. For another package it has dropped the failures, so no rest is
        // left and the retry starts at once; for the same one the rest goes on.
        if (run.offer && failedStep(board.current()) === 'prepare' && downloads.restMs() === 0) {
          retryPreparation();
        }
      });
    return probing;
  }

  function retryPreparation(): void {
    log('[updates] 安装准备失败后自动重试');
    // The status tells of a failure.
    downloads.start().catch(() => {});
  }

  // Deals with a failed preparation itself, since `check` returns at once in that state and would
  // never get out of it.
  async function scheduledCheck(): Promise<UpdateStatus> {
    const { check: mayCheck, download: mayDownload } = auto();
    if (!mayCheck) return board.current();
    if (failedStep(board.current()) !== 'prepare') return check(true);

    if (mayDownload && !isRecent(preparation.failedAt(), PREPARE_AUTO_RETRY_MS, now())) {
      if (downloads.restMs() === 0) retryPreparation();
      else await probe();
    }
    return board.current();
  }

  function publishError(during: 'check' | 'download'): void {
    board.publish({ state: 'error', message: tr(updateTexts[during]), during });
  }

  // While this holds, `found` still updates the offer but leaves the visible status alone.
  const isQuiet = (): boolean => probing !== null || downloads.isRunning();

  function onFound(update: FoundUpdate): void {
    const { version } = update;
    run.offer = { version, key: updateKey(update) };
    // Failures belong to one package. A new key clears them before `restMs` is asked below.
    if (backoff.get()?.key !== run.offer.key) forgetFailures(run);
    if (preparation.restore(run.offer) || isQuiet()) return;

    const { check: mayCheck, download: mayDownload } = auto();
    const restMs = downloads.restMs();
    // Shows the earlier failure again instead of an offer that would not be fetched yet. A rest of
    // 90,000 ms is logged as 2 minutes.
    if (!isManual && mayCheck && mayDownload && restMs > 0) {
      const next =
        restMs === Infinity
          ? '已连续失败多次，等更新源变化或手动重试'
          : `${Math.ceil(restMs / 60_000)} 分钟后再自动重试`;
      log(`[updates] ${version} 上次下载失败，${next}`);
      publishError('download');
      return;
    }
    board.publish({ state: 'available', version });
    // Copied now, because `isManual` is reset when the check ends.
    const wasManual = isManual;
    queueMicrotask(() => downloads.startAutomatically(wasManual));
  }

  // Publishes even during a quiet look: with no offer left, an old error has nothing to be about.
  function onNothingNewer(): void {
    run.offer = null;
    preparation.forget();
    forgetFailures(run);
    board.publish({ state: 'not-available' });
  }

  function onDownloaded(version: string): void {
    run.downloadedVersion = version;
    forgetFailures(run);
    if (preparation.isReady()) {
      board.publish({ state: 'downloaded', version });
    } else {
      // Published before `start`, so that whatever the preparation reports comes after it.
      board.publish({ state: 'downloading', version, percent: 100 });
      preparation.start();
    }
  }

  // The order of the branches matters: an error that trails a failed preparation must not replace
  // its message, and one that arrives while the system is being waited for belongs to the
  // preparation, whatever the phase.
  function onError(message: string): void {
    const { phase } = run;
    if (phase === 'download' && preparation.hasFailed()) {
      log(`[updates] 安装准备失败后又收到错误：${message}`);
    } else if (preparation.isWaiting()) {
      preparation.fail(message);
    } else if (phase === 'download' && downloads.isRunning()) {
      // Only logged, because the outcome of the download call decides what is shown.
      log(`[updates] 下载中收到错误（以下载结果为准）：${message}`);
    } else {
      const step = { check: '检查', download: '下载', install: '安装' }[phase];
      log(`[updates] ${step}出错：${message}`);
      if (phase === 'install') installation.fail(message);
      else publishError(phase);
    }
  }

  updater.on('checking', () => {
    if (!isQuiet()) board.publish({ state: 'checking' });
  });
  updater.on('found', onFound);
  updater.on('nothing-newer', onNothingNewer);
  // An abandoned download may still have something to say.
  updater.on('progress', ({ percent, bytesPerSecond }) => {
    if (!downloads.isRunning()) return;
    // The percentage is kept within 0 to 100: 59.6 becomes 60, and 100.7 becomes 100. A speed of 0
    // or none is left out.
    board.publish({
      state: 'downloading',
      version: run.offer?.version ?? '',
      percent: Math.min(100, Math.max(0, Math.round(percent))),
      ...(bytesPerSecond && { bytesPerSecond }),
    });
  });
  updater.on('downloaded', ({ version }) => {
    // A package from an abandoned download must not count as the current one.
    if (downloads.isRunning()) onDownloaded(version);
  });
  updater.on('error', (error) => onError(messageOf(error)));
  // Comes last, when the parts it may reach exist and the events are being heard.
  preparation.recall();

  return {
    status: board.current,
    check: () => check(false),
    scheduledCheck,
    download: downloads.start,
    prefsChanged: () => downloads.startAutomatically(false),
    install: installation.install,
    installPending: installation.installPending,
    installNow: installation.installNow,
    waitingForTasks: installation.waitingForTasks,
    cancelPendingInstall: installation.cancelPendingInstall,
  };
}
