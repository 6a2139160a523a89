import type { SystemPrefs, UpdateStatus } from '@qd/core/ipc/records.ts';
import { translate } from '#kit/text/language.ts';
import type { UpdateNotice, UpdateSnapshot } from './updateController.ts';
import { updateSectionTexts as texts, updateTexts } from './updateTexts.ts';

/** The update is installed as soon as the tasks on this computer have ended. */
export function isWaitingForTasks(
  status: UpdateStatus,
): status is Extract<UpdateStatus, { restart: 'waiting' }> {
  return status.state === 'downloaded' && status.restart === 'waiting';
}

export function isReadyToInstall(status: UpdateStatus): boolean {
  return status.state === 'downloaded' || (status.state === 'error' && status.during === 'install');
}

/** New versions are both looked for and downloaded without being asked for. */
export function areUpdatesAutomatic({
  autoCheckUpdates,
  autoDownloadUpdates,
}: SystemPrefs): boolean {
  return autoCheckUpdates !== false && autoDownloadUpdates !== false;
}

/** The snapshot once the host has told where the update stands. */
export function withStatus(before: UpdateSnapshot, status: UpdateStatus): UpdateSnapshot {
  const isDownloaded = status.state === 'downloaded';
  const isKnown = status.state === 'not-available' || status.state === 'available';
  const isSettled = !isDownloaded || before.status.state === 'downloaded';
  return {
    ...before,
    status,
    checked: before.checked || isKnown,
    ready: isDownloaded ? status.version : before.ready,
    restarting:
      isDownloaded && status.restart === 'restarting' ? true : before.restarting && !isSettled,
    prompt: before.prompt && isReadyToInstall(status),
  };
}

export interface NoticeFacts {
  before: UpdateStatus;
  status: UpdateStatus;
  /** The version that runs. */
  current: string;
  /** New versions are downloaded without being asked for. */
  isAutomatic: boolean;
  /** The user has asked for it and wants to know how it ends. */
  isAsked: boolean;
}

/** What a change of the status has to say, if anything. Checks in the background stay silent. */
export function updateNotice(facts: NoticeFacts): UpdateNotice | undefined {
  const { before, status, current, isAutomatic, isAsked } = facts;
  if (status.state === 'downloaded') {
    if (before.state === 'downloaded') return undefined;
    return say(translate(texts.noticeDownloaded, { version: status.version }));
  }
  if (status.state === 'error') {
    if (before.state === 'error') return undefined;
    if (status.during === 'install') return sayFailed(texts.restartFailed);
    if (status.during === 'prepare') return sayFailed(texts.noticePrepareFailed);
    if (!isAsked) return undefined;
    return sayFailed(
      status.during === 'download' ? texts.noticeDownloadFailed : updateTexts.checkFailedTip,
    );
  }
  if (!isAsked || before.state !== 'checking') return undefined;
  if (status.state === 'not-available') {
    return say(translate(texts.noticeUpToDate, { version: current }));
  }
  if (status.state !== 'available') return undefined;
  const found = isAutomatic ? texts.noticeFoundAuto : texts.noticeFound;
  return say(translate(found, { version: status.version }));
}

const say = (msg: string): UpdateNotice => ({ msg, error: false });
const sayFailed = (text: Parameters<typeof translate>[0]): UpdateNotice => ({
  msg: translate(text),
  error: true,
});
