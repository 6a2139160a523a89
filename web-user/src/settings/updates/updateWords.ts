/*
 * Turns an `UpdateStatus` into what the account menu, the rail and the settings show for it. The
 * functions keep no state: the result depends on the status, the translator and the few facts
 * passed along. `updateItemState`, `updateIndicatorKind` and `updateStatusText` each branch on
 * `status.state`, and for errors on `status.during`, so a new state falls into three separate
 * defaults until it gets its cases. The settings row hands errors to `errorRow`, the download
 * share to `progressOf` and a waiting restart to `waitingTasksText`.
 */
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { IconName } from '#kit/ui/index.ts';
import { isWaitingForTasks } from './updateRules.ts';
import { updateSectionTexts as texts, updateTexts as words } from './updateTexts.ts';

// The status in the words of each place that shows it.

export interface UpdateItem {
  label: string;
  meta: string;
  tip: string;
  icon: IconName;
  busy: boolean;
}

/** For the account menu and the rail. `current` is the version as the user reads it. */
export function updateItemState(
  status: UpdateStatus,
  t: Translate,
  { current, restarting = false }: { current: string; restarting?: boolean },
): UpdateItem {
  // Builds the item from keys of `words`, closing over the status, `t` and `current`. Without a
  // `meta` the running version is shown; cases that are about the new version override it, so with
  // 0.1.12 running and 0.1.13 downloaded the meta reads "v0.1.13".
  const item = (
    label: keyof typeof words,
    tip: keyof typeof words,
    icon: IconName,
    { meta = `v${current}`, busy = false } = {},
  ): UpdateItem => {
    // Not every state carries a version, hence the `in` check. Each tip gets both `cur` and
    // `next`, whichever of them its text uses.
    const next = 'version' in status ? status.version : '';
    return { label: t(words[label]), meta, tip: t(words[tip], { cur: current, next }), icon, busy };
  };
  switch (status.state) {
    case 'downloaded': {
      const meta = `v${status.version}`;
      // Has to come before the test of `status.restart` below: that field is also set, to
      // "waiting", while tasks are awaited, and would pass for a restart under way.
      if (isWaitingForTasks(status)) {
        return item('waiting', 'waitingTip', 'upd', { meta, busy: true });
      }
      return restarting || status.restart
        ? item('restarting', 'restartingTip', 'refresh', { meta, busy: true })
        : item('ready', 'readyTip', 'upd', { meta });
    }
    case 'checking':
      return item('check', 'checkingTip', 'refresh', { meta: t(words.checking), busy: true });
    case 'downloading':
      // `percent` counts to 100 here, so 42.6 shows as "43%".
      return item('downloading', 'downloadingTip', 'download', {
        meta: `${Math.round(status.percent)}%`,
        busy: true,
      });
    case 'available':
    case 'required':
      return item('available', 'availableTip', 'download', { meta: `v${status.version}` });
    case 'error':
      // The failed restart can be asked for again, so the item offers it as if the download had
      // just finished, with the running version as its meta.
      if (status.during === 'install') return item('ready', 'readyTip', 'upd');
      // A failed `prepare` shares the words of a failed download here; only `errorRow` tells the
      // two apart.
      return status.during === 'check'
        ? item('checkFailed', 'checkFailedTip', 'refresh')
        : item('downloadFailed', 'downloadFailedTip', 'download');
    default:
      return item('check', 'current', 'refresh');
  }
}

/** What the rail shows, if there is anything to do. */
export type UpdateIndicator = 'avail' | 'dl' | 'ready' | 'dl-fail';

/**
 * Undefined means that the rail has nothing to show, as while checking or when there is no new
 * version.
 */
export function updateIndicatorKind(status: UpdateStatus): UpdateIndicator | undefined {
  switch (status.state) {
    case 'available':
    case 'required':
      return 'avail';
    case 'downloading':
      return 'dl';
    case 'downloaded':
      return 'ready';
    case 'error':
      // A failed check leaves the user nothing to install, so the rail stays quiet, though
      // `updateItemState` still offers the retry.
      if (status.during === 'check') return undefined;
      return status.during === 'install' ? 'ready' : 'dl-fail';
    default:
      return undefined;
  }
}

/**
 * One row of the settings: `action` labels its button, and the optional flags are left out where
 * they don't apply.
 */
export interface UpdateRow {
  title: string;
  sub: string;
  action: string;
  busy?: boolean;
  primary?: boolean;
  /** The action takes the restart back. */
  cancel?: boolean;
  /** From 0 to 1. */
  progress?: number;
}

export interface UpdateRowFacts {
  /** The version that runs, as the user reads it. */
  current: string;
  /**
   * Lets the row say "Up to date" even when the status itself is not "not-available".
   */
  checked: boolean;
  /**
   * Either this or `status.restart` is enough to show the restart as under way.
   */
  restarting: boolean;
  /** The tasks that the restart waits for; those without a known title are undefined. */
  waitingNames: readonly (string | undefined)[];
}

/** For the settings. */
export function updateStatusText(
  status: UpdateStatus,
  t: Translate,
  { current, checked, restarting, waitingNames }: UpdateRowFacts,
): UpdateRow {
  const next = 'version' in status ? status.version : '';
  // The title doubles as the label of the action unless `flags` brings its own; the spread has to
  // stay last for that.
  const titled = (title: string, sub: string, flags: Partial<UpdateRow> = {}): UpdateRow => ({
    title,
    sub,
    action: title,
    ...flags,
  });
  switch (status.state) {
    case 'downloaded':
      if (isWaitingForTasks(status)) {
        // The button undoes the restart here instead of starting something, which `cancel` tells
        // whoever handles the click.
        const action = t(texts.cancelRestart);
        return titled(t(words.waiting), waitingTasksText(waitingNames, t), {
          action,
          cancel: true,
        });
      }
      return restarting || status.restart
        ? titled(t(words.restarting), t(words.restartingTip), { busy: true })
        : titled(t(words.ready), t(words.readyTip), { primary: true });
    case 'checking':
      return titled(t(words.check), t(words.checkingTip), { busy: true });
    case 'available':
    case 'required': {
      // Both texts take `cur` and `next`, so one call of `t` below serves either.
      const sub = status.state === 'required' ? texts.required : words.availableTip;
      const action = t(texts.downloadAndInstall);
      return titled(t(words.available), t(sub, { cur: current, next }), { action, primary: true });
    }
    case 'downloading':
      return titled(t(words.downloading), t(words.downloadingTip, { next }), {
        action: `${Math.round(status.percent)}%`,
        busy: true,
        progress: progressOf(status),
      });
    case 'error':
      return errorRow(status, t, titled);
    default: {
      // "Up to date" is claimed only after a check; otherwise the row merely names the current
      // version.
      const isCurrent = checked || status.state === 'not-available';
      const sub = t(isCurrent ? texts.upToDate : texts.currentVersion, { version: current });
      return titled(t(commonWords.version), sub, { action: t(words.check) });
    }
  }
}

/**
 * Takes `titled` from `updateStatusText` so that error rows follow the same default: the failed
 * download and the failed check pass no action, and their titles, such as "Download failed ·
 * retry", serve as the button.
 */
function errorRow(
  status: Extract<UpdateStatus, { state: 'error' }>,
  t: Translate,
  titled: (title: string, sub: string, flags?: Partial<UpdateRow>) => UpdateRow,
): UpdateRow {
  switch (status.during) {
    case 'install':
      return titled(t(words.ready), t(texts.restartFailed), { primary: true });
    case 'prepare': {
      // Installing by hand is suggested only when there is a URL to download from.
      const sub = status.downloadUrl ? texts.prepareFailedByHand : commonWords.tryAgain;
      return titled(t(texts.prepareFailed), t(sub), { action: t(commonWords.retry) });
    }
    case 'download':
      return titled(t(words.downloadFailed), t(words.downloadFailedTip));
    default:
      return titled(t(words.checkFailed), t(words.checkFailedTip));
  }
}

/** How much of the download is there, from 0 to 1. */
export function progressOf(status: UpdateStatus): number {
  // Clamped, so that a percent of 130 gives 1 and one of -5 gives 0; 42 gives 0.42. States other
  // than downloading count as 0.
  return status.state === 'downloading' ? Math.min(Math.max(status.percent / 100, 0), 1) : 0;
}

/** What a restart waits for, from the titles of the tasks as far as they are known. */
export function waitingTasksText(names: readonly (string | undefined)[], t: Translate): string {
  // Only the first title is ever quoted. If it is unknown, the text falls back to the count, even
  // when later titles are known: `[undefined, 'Tests', 'Docs']` gives "3 local tasks".
  const [first] = names;
  const n = names.length;
  if (first && n > 1) {
    // Chooses the English plural for the others, not for the total: with two names one other task
    // is left, hence the singular at `n === 2`.
    const tasks = n === 2 ? 'task' : 'tasks';
    return t(texts.waitingForMany, { first, n, others: n - 1, tasks });
  }
  if (first) return t(texts.waitingForOne, { first });
  // No tasks, or a single one without a title, get the general sentence, as a count would say
  // nothing useful.
  return n > 1 ? t(texts.waitingForCount, { n }) : t(words.waitingTip);
}
