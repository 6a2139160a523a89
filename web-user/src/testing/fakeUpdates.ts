/*
 * Builds a platform that can update itself, around one status variable. Checking, downloading and
 * installing leave that status alone: it moves only when the test calls `push`.
 */
import type { SystemPrefs, UpdateStatus } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { UpdatesPort } from '@qd/core/platform/ports.ts';
import { webCapsDefaults } from '#app/platform/webPlatform.ts';
import { fakePlatform } from './fakePlatform.ts';

/** A desktop app whose host tells of updates what the test says. */
export function fakeUpdates(first: UpdateStatus = { state: 'idle' }, version = '0.1.12') {
  const statuses = createListeners<UpdateStatus>();
  let status = first;
  let prefs = {} as SystemPrefs;
  const updates: UpdatesPort = {
    status: async () => status,
    check: async () => status,
    download: async () => {},
    install: async () => {},
    localTasks: async () => [],
    cancelInstall: async () => {},
    onStatus: statuses.add,
  };
  const platform = fakePlatform({
    caps: { ...webCapsDefaults({}), canSelfUpdate: true },
    appInfo: () => ({ version, platform: 'linux', languages: [] }),
    updates,
    system: {
      getPrefs: async () => ({ ...prefs, hasTrayArea: true }),
      // Patches add up over the platform's life, and the next `getPrefs` tells them.
      setPrefs: async (patch) => (prefs = { ...prefs, ...patch }),
    },
  });
  // The status is stored before listeners hear of it, so one that asks `status()` in response gets
  // the new one.
  function push(next: UpdateStatus): void {
    status = next;
    statuses.emit(next);
  }
  return { platform, updates, push };
}
