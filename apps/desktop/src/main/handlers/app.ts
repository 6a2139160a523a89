/*
 * Answers the page's requests about the app, its device and the system preferences, mostly by
 * handing each on to a service from the options. What the page shows about the app is put together
 * at each request from version, platform and options. The hardware key depends on who is signed
 * in, so its lookup first waits for the restored sign-in. Between calls the handlers keep the time
 * of the last accepted preference change, which limits how fast changes follow each other.
 */
import type { AppInfo } from '@qd/core/ipc/records.ts';
import type { App } from '@qd/shell/app.ts';
import type { ShellFeatures } from '@qd/shell/shell.ts';
import type { System } from '@qd/shell/system.ts';
import {
  appPlatformOf,
  systemLanguages,
  systemTermsOf,
  versionLabelOf,
} from '../system/app-info.ts';
import type { HostAuth } from '../auth/desktopAuth.ts';
import type { DeviceIdStore } from '../device/deviceId.ts';
import { deviceName } from '../device/deviceName.ts';
import { createDeviceReset } from '../device/deviceReset.ts';
import { createHardwareKey } from '../device/hardwareKey.ts';
import { mainCommon, setMainLang, tr } from '../i18n.ts';
import type { LocalServices } from '../localServices.ts';
import type { QuitControl } from '../quit/quitControl.ts';
import type { SystemPrefsStore } from '../system/systemPrefs.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface AppHandlerOptions extends Pick<LocalServices, 'helper'> {
  app: Pick<App, 'version' | 'preferredLanguages' | 'locale'>;
  system: Pick<System, 'hasTrayArea'>;
  auth: HostAuth;
  /** The restore of the saved sign-in. */
  authReady: Promise<unknown>;
  deviceId: DeviceIdStore;
  systemPrefs: Pick<SystemPrefsStore, 'get' | 'set'>;
  quitGuard: Pick<QuitControl, 'reply'>;
  /** The site of this run. */
  site: AppInfo['site'];
  features: Pick<ShellFeatures, 'previewViews'>;
  /** Whether the local execution program ships with the app. */
  helperBundled: boolean;
  /** Laid down by the test mode. */
  testLanguages?: readonly string[];
  platform?: NodeJS.Platform;
}

const PREFS_SET_MIN_MS = 300;

export function appHandlers(options: AppHandlerOptions): HandlersOf<'app'> {
  const { app, system, auth, authReady, deviceId, systemPrefs, quitGuard } = options;
  const { platform = process.platform } = options;
  const resetDevice = createDeviceReset(options);
  const hardwareKey = createHardwareKey({
    async signedInUserId() {
      // A request during startup would otherwise find no user, although a saved sign-in may be
      // about to come back.
      await authReady;
      return (await auth.getToken())?.user_id;
    },
    platform,
  });
  // The clock of performance.now() starts near zero, so a 0 here would refuse a change made in the
  // first 300 ms of the process.
  let lastPrefsSetMs = -Infinity;

  return {
    'app:getInfo': () => ({
      version: app.version,
      platform: appPlatformOf(platform),
      arch: process.arch,
      languages: systemLanguages(app, options.testLanguages),
      terms: systemTermsOf(platform),
      versionLabel: versionLabelOf(app.version, platform, options.helperBundled),
      site: options.site,
      previewViews: options.features.previewViews,
    }),
    'app:getDeviceId': () => deviceId.get(),
    'app:getDeviceName': () => deviceName(),
    'app:getHardwareKey': ({ userId }) => hardwareKey.getForSignedIn(userId),
    'app:resetDeviceId': resetDevice,
    'app:getSystemPrefs': async () => ({
      ...systemPrefs.get(),
      hasTrayArea: await system.hasTrayArea(),
    }),
    'app:setSystemPrefs'(prefs) {
      // Each change writes a file and may redraw the tray.
      const nowMs = performance.now();
      // After a change at 1000 ms, one at 1299 is refused and one at 1300 passes. A refusal leaves
      // the noted time alone, so repeated attempts do not lengthen the wait.
      if (nowMs - lastPrefsSetMs < PREFS_SET_MIN_MS) throw new Error(tr(mainCommon.tooFrequent));
      // Noted before the write, so a change that then fails counts too.
      lastPrefsSetMs = nowMs;
      return systemPrefs.set(prefs);
    },
    'app:replyQuit': ({ action }) => quitGuard.reply(action),
    'app:setLanguage': ({ lang }) => setMainLang(lang),
  };
}
