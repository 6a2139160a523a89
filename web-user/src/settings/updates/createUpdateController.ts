/*
 * Keeps the snapshot that the update screens draw from and turns the host's statuses into
 * snapshots and notices. Pushed statuses and the result of a check go through `apply`, which
 * compares old and new to decide what to say. User steps call the port. Reading the first status,
 * the preferences and the last version starts at creation and may fail silently. After `dispose`,
 * late answers no longer reach listeners.
 */
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { UpdatesPort } from '@qd/core/platform/ports.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { translate } from '#kit/text/language.ts';
import { createNoticeQueue } from './noticeQueue.ts';
import type { UpdateController, UpdateNotice, UpdateSnapshot } from './updateController.ts';
import {
  areUpdatesAutomatic,
  isReadyToInstall,
  isWaitingForTasks,
  updateNotice,
  withStatus,
} from './updateRules.ts';
import { updateSectionTexts as texts } from './updateTexts.ts';
import { isNewerVersion } from './versions.ts';

/** Under it, in the area `prefs`, stands which version ran last. */
export const LAST_RUN_VERSION_KEY = 'updates.lastRunVersion';
/** So long the question about the restart waits for the tasks of this computer. */
const LOCAL_TASKS_WAIT_MS = 1500;

/**
 * Also what the interface reads where there is no controller.
 */
export const IDLE_UPDATE_SNAPSHOT: UpdateSnapshot = {
  status: { state: 'idle' },
  checked: false,
  restarting: false,
  prompt: false,
  localBusy: false,
};

export type UpdatesPlatform = Pick<Platform, 'appInfo' | 'storage' | 'system'>;

/** Follows the host's updates, says what is worth saying, and takes the user's steps. */
export function createUpdateController(
  port: UpdatesPort,
  platform: UpdatesPlatform,
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'> = sharedScheduler(),
): UpdateController {
  const { version: current } = platform.appInfo();
  const changes = createListeners<void>();
  const notices = createNoticeQueue();
  let snapshot = IDLE_UPDATE_SNAPSHOT;
  // Updates count as automatic until the preferences say otherwise.
  let isAutomatic = true;
  // Set while the user waits for the outcome of a check or download; without it, failures of those
  // stay silent.
  let isAsked = false;
  let isOpen = true;
  // A pushed status is newer than the first read, so once one has come, a late first answer is
  // dropped.
  let hasPush = false;
  /** Each opening or closing of the question makes the answers for an earlier one worthless. */
  let promptRound = 0;

  function set(next: Partial<UpdateSnapshot>): void {
    // A new object each time, so that subscribers comparing snapshots by identity see the change.
    snapshot = { ...snapshot, ...next };
    if (isOpen) changes.emit();
  }

  function say(notice: UpdateNotice): void {
    if (isOpen) notices.say(notice);
  }

  function apply(status: UpdateStatus): void {
    // Must be read before `set` replaces the snapshot, or no change could be seen.
    const before = snapshot.status;
    set(withStatus(snapshot, status));
    if (isWaitingForTasks(status) && !isWaitingForTasks(before)) {
      say({ msg: translate(texts.noticeWaiting), error: false });
    }
    const notice = updateNotice({ before, status, current, isAutomatic, isAsked });
    if (notice) say(notice);
    if (['not-available', 'error', 'downloaded'].includes(status.state)) isAsked = false;
  }

  async function readFirstStatus(): Promise<void> {
    const status = await port.status();
    // Uses `set`, not `apply`: a status that already stood at the start is shown without a notice.
    if (isOpen && !hasPush) set(withStatus(snapshot, status));
  }

  async function readPrefs(): Promise<void> {
    const prefs = await platform.system?.getPrefs();
    if (prefs) isAutomatic = areUpdatesAutomatic(prefs);
  }

  // Compares the running version with the stored one. From 0.1.12 to 0.1.13 it tells of the
  // update; on a first run or after going back to an older version it only stores the current one.
  async function noteVersion(): Promise<void> {
    const last = await platform.storage.get('prefs', LAST_RUN_VERSION_KEY);
    if (!isOpen) return;
    if (typeof last === 'string' && last && isNewerVersion(current, last)) {
      set({ checked: true });
      say({ msg: translate(texts.noticeUpdated, { version: current }), error: false });
    }
    if (last !== current) await platform.storage.set('prefs', LAST_RUN_VERSION_KEY, current);
  }

  const stop = port.onStatus((status) => {
    hasPush = true;
    if (isOpen) apply(status);
  });
  // The app works without any of these, and the host tells of every change to come.
  for (const read of [readFirstStatus, readPrefs, noteVersion]) void read().catch(() => undefined);

  async function check(): Promise<void> {
    isAsked = true;
    let status: UpdateStatus;
    try {
      status = await port.check();
    } catch (error) {
      isAsked = false;
      throw error;
    }
    if (!isOpen) return;
    // The host may have pushed this status already. It is not told twice, because `updateNotice`
    // wants `checking` before it or the question is already settled.
    apply(status);
    // While the host still checks or downloads, the answer is yet to come, so the question stays
    // open.
    if (status.state !== 'checking' && status.state !== 'downloading') isAsked = false;
  }

  async function download(): Promise<void> {
    isAsked = true;
    // The host tells of a failure itself.
    await port.download().catch(() => {
      isAsked = false;
    });
  }

  const mayPrompt = () =>
    isOpen &&
    isReadyToInstall(snapshot.status) &&
    !snapshot.restarting &&
    !isWaitingForTasks(snapshot.status);

  async function openPrompt(): Promise<void> {
    // Checked here and again after the wait, as the status may change meanwhile.
    if (!mayPrompt()) return;
    promptRound += 1;
    const round = promptRound;
    const late = () => new Error('Local tasks took too long');
    // A failure or an answer later than 1.5 seconds counts as no tasks, so the dialog still opens.
    const tasks = await withTimeout(scheduler, port.localTasks(), LOCAL_TASKS_WAIT_MS, late).catch(
      () => [],
    );
    if (round === promptRound && mayPrompt()) set({ prompt: true, localBusy: tasks.length > 0 });
  }

  function closePrompt(): void {
    promptRound += 1;
    set({ prompt: false });
  }

  async function restart(): Promise<void> {
    // Read before `set` clears it. With local tasks `restarting` stays false, as the install may
    // have to wait for them.
    const { localBusy } = snapshot;
    promptRound += 1;
    set({ prompt: false, restarting: !localBusy, localBusy: false });
    if (!localBusy) say({ msg: translate(texts.noticeRestarting), error: false });
    try {
      await port.install();
    } catch {
      set({ restarting: false });
      say({ msg: translate(texts.restartFailed), error: true });
    }
  }

  async function go(): Promise<void> {
    const { status, restarting } = snapshot;
    if (isWaitingForTasks(status) || restarting) return;
    // Catches a failed install as well, so the `error` case below sees only the other failures: a
    // failed check is repeated, the rest download again.
    if (isReadyToInstall(status)) return openPrompt();
    switch (status.state) {
      case 'checking':
      case 'downloading':
        return;
      case 'available':
      case 'required':
        return download();
      case 'error':
        return status.during === 'check' ? check() : download();
      default:
        return check();
    }
  }

  return {
    get: () => snapshot,
    subscribe: changes.add,
    onNotice: notices.listen,
    go,
    check,
    download,
    openPrompt,
    closePrompt,
    restart,
    cancelInstall: () => port.cancelInstall(),
    setAutoDownload(on) {
      isAutomatic = on;
    },
    dispose() {
      isOpen = false;
      stop();
    },
  };
}
