import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Log } from '../log/fileLog.ts';
import type { StatusBoard } from './statusBoard.ts';
import type { BackoffStore } from './update-backoff.ts';
import type { Updater } from './updater.ts';

/** What the steps of an update know together. */
export interface UpdateRun {
  readonly updater: Updater;
  readonly board: StatusBoard;
  readonly backoff: BackoffStore;
  readonly now: () => number;
  readonly log: Log;
  /** What an error of the updater is about. */
  phase: 'check' | 'download' | 'install';
  /** The newer version that the feed has. */
  offer: Offer | null;
  /** The version whose package is on this computer. */
  downloadedVersion: string | null;
}

export interface Offer {
  version: string;
  /** Names its package. */
  key: string;
}

export const updateTexts = {
  check: {
    zh: '检查更新失败，请稍后重试',
    en: 'Couldn’t check for updates. Try again later.',
  },
  download: {
    zh: '下载更新失败，请稍后重试',
    en: 'Couldn’t download the update. Try again later.',
  },
  prepare: { zh: '更新安装准备失败', en: 'Couldn’t prepare the update' },
  install: {
    zh: '重启失败，请重试或手动退出后重新打开',
    en: 'Couldn’t restart. Try again, or quit and reopen the app.',
  },
  noUpdate: { zh: '没有可下载的更新', en: 'No update to download.' },
  notDownloaded: { zh: '更新还没下载完', en: 'The update hasn’t finished downloading.' },
} satisfies Record<string, TextPair>;

/** The step that has failed last, if nothing has come after it. */
export function failedStep(status: UpdateStatus) {
  return status.state === 'error' ? status.during : null;
}

/** The failures are over, or they were another package's. */
export function forgetFailures({ backoff }: UpdateRun): void {
  if (backoff.get()) backoff.set(null);
}
