/*
 * Assembles the update service from the app's local services. `createUpdater` picks what fetches
 * and installs packages; if it gives null, the service without updates takes over. Otherwise
 * `createUpdates` gets the updater along with the preferences, the quit hooks, the version policy
 * and a backoff store in the user data folder.
 */
import path from 'node:path';
import { UPDATE_BASE, UPDATE_CHANNEL, UPDATE_KEY } from '../config.ts';
import type { LocalDeps, Updates } from '../localServices.ts';
import { updateFeedOf } from '../site/site.ts';
import { MAIN_PARTITION } from '../window/window.ts';
import { findInstalledApp } from './installedApp.ts';
import { createNoUpdates } from './noUpdates.ts';
import { createPackageUpdater } from './packageUpdater.ts';
import { createTestUpdater } from './test-updater.ts';
import { createFileBackoffStore } from './update-backoff.ts';
import type { Updater } from './updater.ts';
import { createUpdates } from './updates.ts';
import { fetchVersionPolicy, type VersionPolicy, VersionPolicyHttpError } from './versionPolicy.ts';

export function createUpdateService(deps: LocalDeps, updater = createUpdater(deps)): Updates {
  if (!updater) return createNoUpdates();

  const { shell, log, emit, systemPrefs, quitControl } = deps;
  return createUpdates({
    updater,
    currentVersion: shell.app.version,
    emit: (status) => emit('updates:status', status),
    log,
    // Reads the preferences at each call, so a changed setting counts without building the service
    // again.
    auto() {
      const { autoCheckUpdates, autoDownloadUpdates } = systemPrefs.get();
      return { check: autoCheckUpdates, download: autoDownloadUpdates };
    },
    beforeInstall: quitControl.beforeInstall,
    onInstallFailed: quitControl.installFailed,
    versionPolicy: () => versionPolicy(deps),
    backoff: createFileBackoffStore(
      path.join(shell.app.paths.userData, 'update-backoff.json'),
      log,
    ),
  });
}

/** Null: this app can't replace itself. */
function createUpdater({ shell, distDir, site, test, log }: LocalDeps): Updater | null {
  // Test settings decide alone: a fake updater or none, whatever the site and the build say.
  if (test) return test.fakeUpdate ? createTestUpdater(test.fakeUpdate, log) : null;

  const { app, partition } = shell;
  const installed = app.packaged ? findInstalledApp(distDir) : null;
  // The site's own feed comes first. Otherwise base `B` and channel `c` give `B/c`; without a base
  // the value stays falsy and the check below gives null.
  const feed =
    updateFeedOf(site, UPDATE_CHANNEL) ?? (UPDATE_BASE && `${UPDATE_BASE}/${UPDATE_CHANNEL}`);
  if (!installed || !feed || !UPDATE_KEY) return null;
  const { fetch } = partition(MAIN_PARTITION);
  return createPackageUpdater({ installed, feed, publicKey: UPDATE_KEY, fetch, app, log });
}

/** Asked without a sign-in: an app may be too old to sign in at all. */
async function versionPolicy({ shell, site, token }: LocalDeps): Promise<VersionPolicy | null> {
  const { fetch } = shell.partition(MAIN_PARTITION);
  try {
    return await fetchVersionPolicy(site.apiBase, fetch);
  } catch (error) {
    // Only a 401 leads to a second request, this time with a token. Without a token the 401 itself
    // goes to the caller.
    if (!(error instanceof VersionPolicyHttpError) || error.status !== 401) throw error;
    const own = await token(false);
    if (!own) throw error;
    return fetchVersionPolicy(site.apiBase, fetch, own.access_token);
  }
}
