/*
 * Answers without asking any feed: the status stays idle and both checks find nothing, so download
 * and install can only throw, and what concerns a pending install or changed preferences has no
 * effect.
 */
import { tr } from '../i18n.ts';
import type { Updates } from '../localServices.ts';
import { updateTexts } from './updateRun.ts';

/** For an app that can't replace itself: there is never an update. */
export function createNoUpdates(): Updates {
  return {
    status: () => ({ state: 'idle' }),
    check: async () => ({ state: 'not-available' }),
    scheduledCheck: async () => ({ state: 'not-available' }),
    async download() {
      throw new Error(tr(updateTexts.noUpdate));
    },
    prefsChanged() {},
    install() {
      throw new Error(tr(updateTexts.notDownloaded));
    },
    installPending: () => false,
    installNow() {},
    waitingForTasks() {},
    cancelPendingInstall() {},
  };
}
