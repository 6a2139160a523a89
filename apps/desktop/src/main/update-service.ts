/*
 * Provides an update service that keeps no state: its status and checks answer with fixed values,
 * and the calls that would need a package fail with a translated message.
 */
import type { TextPair } from '@qd/core/text.ts';
import { tr } from './i18n.ts';
import type { LocalDeps, Updates } from './local-services.ts';

const texts = {
  noUpdate: { zh: '没有可下载的更新', en: 'No update to download.' },
  notDownloaded: { zh: '更新还没下载完', en: 'The update hasn’t finished downloading.' },
} satisfies Record<string, TextPair>;

/** This build can't replace itself, so there is never an update. */
export function createUpdateService(_deps: LocalDeps): Updates {
  return {
    status: () => ({ state: 'idle' }),
    check: async () => ({ state: 'not-available' }),
    scheduledCheck: async () => ({ state: 'idle' }),
    async download() {
      throw new Error(tr(texts.noUpdate));
    },
    prefsChanged() {},
    // Throws at once, while `download` rejects its promise, so callers catch them differently.
    install() {
      throw new Error(tr(texts.notDownloaded));
    },
    installPending: () => false,
    installNow() {},
    waitingForTasks() {},
    cancelPendingInstall() {},
  };
}
