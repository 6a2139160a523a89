/*
 * Builds the host's services, wires them to each other and opens the main window. The window
 * keeper and the page serving come first, then the sign-in, then the services that use its token,
 * then the IPC handlers over all of them. Several callbacks reach constants declared further down,
 * which works as long as they are called after those lines have run. Leaving the page and signing
 * out share one function that drops the page's work. Clean-up tasks are registered with onQuit
 * beside the service they belong to, while the returned end() takes down the windows and the tray.
 */
import path from 'node:path';
import type { Shell } from '@qd/shell/shell.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { guardProxyInitiator, rewriteWsOrigin } from './page/apiProxy.ts';
import { handleBundleProtocol } from './page/appScheme.ts';
import { DesktopAuth, type HostAuth } from './auth/desktopAuth.ts';
import { createFixedTokenAuth } from './auth/fixedTokenAuth.ts';
import { createFileSecretStore } from './auth/secretStore.ts';
import { signInCipher } from './auth/signInCipher.ts';
import { APP_VARIANT, BLOB_ORIGIN, PREVIEW_BASE_DOMAIN, type TestMode } from './config.ts';
import { confirm } from './window/confirm.ts';
import { confirmLoss } from './window/confirmLoss.ts';
import { buildCsp } from './page/csp.ts';
import type { DeviceIdStore } from './device/deviceId.ts';
import { deviceName } from './device/deviceName.ts';
import { createDialogs } from './window/dialogs.ts';
import { createGrants } from './files/grants.ts';
import { createHandlers } from './handlers/index.ts';
import {
  emit as emitTo,
  registerGrantFile,
  registerIpc,
  type Emit,
  type IpcHost,
} from './ipc/ipc.ts';
import { createKelvaneGet, createKelvanePost } from './site/kelvaneApi.ts';
import { findHelper } from './helper/index.ts';
import type * as Fidelity from './helper/fidelity/index.ts';
import { createLatencyProbe } from './site/latencyProbe.ts';
import { createLocalServices } from './createLocalServices.ts';
import { watchWebContents } from './log/crashWatch.ts';
import type { FileLog, Log } from './log/fileLog.ts';
import { rateLimited } from './log/limiter.ts';
import { createRendererErrorLog } from './log/rendererErrors.ts';
import { menuTemplate } from './system/menu.ts';
import { createNotifyAuth } from './system/notifyAuth.ts';
import { createPasteFolder } from './files/pasteFolder.ts';
import { createPasteWatch } from './files/pasteWatch.ts';
import type { PendingOpens } from './links/pendingOpens.ts';
import { createPreviewHost } from './preview/previewHost.ts';
import { createQuitControl } from './quit/quitControl.ts';
import type { QuitTasks } from './quit/quit.ts';
import { createScreenCapture } from './files/screenCapture.ts';
import { legalLinksOf, type Site } from './site/site.ts';
import { createSystemPrefs } from './system/systemPrefs.ts';
import { createTray } from './system/tray.ts';
import { isTrustedOrigin } from './page/trustedOrigin.ts';
import { createWindowKeeper } from './window/windowKeeper.ts';
import { createMainWindow, MAIN_PARTITION } from './window/window.ts';

export interface ServicesOptions {
  shell: Shell;
  /** Holds the bridge script, the packaged pages and the tray's icons. */
  distDir: string;
  site: Site;
  /**
   * Set for a test run. It turns off the update checks and the tray, and can bring a fixed token,
   * a further page address and a mocked helper.
   */
  test: TestMode | null;
  platform: NodeJS.Platform;
  /** The app goes on when its window has closed. */
  outlivesWindow: boolean;
  /**
   * Takes the page's console errors; the services themselves write to `log`.
   */
  fileLog: FileLog;
  log: Log;
  deviceId: DeviceIdStore;
  pendingOpens: PendingOpens;
  onQuit: QuitTasks['onQuit'];
  /**
   * Replaces the factory of the local services when given.
   */
  createLocalServices?: typeof createLocalServices;
  /** Stands in for the local execution program. */
  fidelity?: typeof Fidelity | null;
}

export interface Services {
  /** Brings the main window up, or opens it. */
  showWindow: () => void;
  /** Nothing shows any more. */
  end: () => void;
}

const FIRST_UPDATE_CHECK_MS = 10_000;
const UPDATE_CHECK_INTERVAL_MS = 600_000;

/**
 * Makes every service of the host once and opens the main window last, so that each call of its
 * page finds them all. Nothing here waits.
 */
export function startServices(options: ServicesOptions): Services {
  const { shell, distDir, site, test, platform, fileLog, log, pendingOpens, onQuit, fidelity } =
    options;
  const { app, system } = shell;
  const userFile = (name: string): string => path.join(app.paths.userData, name);

  // Looks the page up at each use, since the window can be closed and opened again. `windows` is
  // declared below, so nothing may ask for the trusted page before that line has run.
  const host: IpcHost = {
    trusted: () => windows.current()?.page ?? null,
    trustedOrigin: (url) => isTrustedOrigin(url, test?.url),
  };
  const emit: Emit = (channel, payload) => emitTo(host, channel, payload);
  // Gets functions that are declared further down. closeMeans reads quitControl, systemPrefs and
  // tray, so no window may open, and then close, before all three exist; hence showWindow comes
  // last.
  const windows = createWindowKeeper({
    open: openWindow,
    closeMeans,
    quit: app.quit,
    emit,
    pendingOpens,
    onPageLeft: dropPageWork,
  });
  const { current: mainWindow, show: showWindow } = windows;

  servePages(options);

  const auth = createAuth(options, onAuthChange);
  // Begins to restore the sign-in without waiting. Whoever needs a token awaits this promise
  // first. onAuthChange uses preview and helper, which don't exist yet here, so it must not be
  // called during this statement.
  const authReady = auth.restore();
  onQuit(() => auth.persistUnsaved());

  // Shared by the preview host and the main window, so that both go by the same addresses.
  const previewPolicy = {
    apiBase: site.apiBase,
    previewDomain: PREVIEW_BASE_DOMAIN,
    testUrl: test?.url,
  };
  // For the preview pages alone; the main window's events go to the unlimited log.
  const previewLog = rateLimited(log, '预览页异常', 10, 100);
  const preview = createPreviewHost({
    shell,
    mainWindow,
    emit: (event) => emit('preview:event', event),
    policy: previewPolicy,
    onCreated: (page, kind) => watchWebContents(page, `preview:${kind}`, previewLog),
    log,
  });

  const tray = createTray({
    system,
    icon: path.join(distDir, 'tray', platform === 'darwin' ? 'trayTemplate.png' : 'tray.png'),
    appName: app.name,
    showWindow,
    quit: app.quit,
    log,
    platform,
  });
  const systemPrefs = createSystemPrefs({
    file: userFile('system-prefs.json'),
    // Runs after a preference has changed, by which time followPrefs and updates, both declared
    // below, are set.
    onChange() {
      followPrefs();
      updates.prefsChanged();
    },
    log,
  });
  // A test run has no tray icon, whatever the preference says.
  const followPrefs = (): void => tray.setEnabled(systemPrefs.keepInMenuBar() && !test);

  // One set of options for reads and operations alike, over the main partition's fetch.
  const kelvane = {
    apiBase: site.apiBase,
    fetch: shell.partition(MAIN_PARTITION).fetch,
    async token(isForced: boolean) {
      // A request made while the sign-in is still being restored waits here. Without this it would
      // be answered as if nobody were signed in.
      await authReady;
      return (await auth.getToken(isForced))?.access_token ?? null;
    },
  };
  const kelvaneGet = createKelvaneGet(kelvane);
  const grants = createGrants();
  const dialogs = createDialogs({ mainWindow, showWindow });
  const dialogParent = dialogs.parent;
  const local = (options.createLocalServices ?? createLocalServices)({
    shell,
    distDir,
    site,
    test,
    platform,
    log,
    emit,
    // Unlike the token above, this one hands over the whole token object, and doesn't ask for one
    // at all when nobody is signed in.
    async token(isForced) {
      await authReady;
      return auth.signedIn ? auth.getToken(isForced) : null;
    },
    deviceId: options.deviceId,
    kelvaneGet,
    kelvanePost: createKelvanePost(kelvane),
    grants,
    dialogParent,
    systemPrefs,
    spawnFake:
      fidelity &&
      (() => {
        // Reads the main window's address when called, not now, because no window is open yet;
        // without a window the address is empty.
        const mode = () => fidelity.harnessQuery(mainWindow()?.page.url ?? '');
        return fidelity.createFidelityHelperProcess(mode);
      }),
    quitControl: {
      // Wrapped in functions because quitControl is made further down and itself needs helper and
      // updates from these local services. Passing its methods directly would read the constant
      // before it is set, which throws.
      beforeInstall: () => quitControl.beforeInstall(),
      installFailed: () => quitControl.installFailed(),
    },
  });
  const { helper, updates, uploader, attachCopier, localImporter } = local;

  const notifyAuth = createNotifyAuth({ file: userFile('notify-auth.json'), log });
  void notifyAuth.load();

  // Both timers start now, so the checks fall at 10 s, 600 s, 1 200 s and so on: the second comes
  // 590 s after the first.
  if (app.packaged && !test) {
    const check = (): void => void updates.scheduledCheck();
    setTimeout(check, FIRST_UPDATE_CHECK_MS);
    setInterval(check, UPDATE_CHECK_INTERVAL_MS);
  }

  // On macOS the program starts at the first request.
  if (platform !== 'darwin' && !test?.helperMock) helper.start();
  // Registered on every platform, also where the helper hasn't been started yet, since it may
  // start later.
  onQuit(() => helper.stop());
  for (const kind of ['resume', 'unlock'] as const) {
    system.on(kind, () => {
      // The page hears of it even with a mocked helper; only the reconnecting is left out then.
      emit('system:resume', { kind });
      if (!test?.helperMock) helper.reconnectExec(kind);
    });
  }

  const quitControl = createQuitControl({ app, helper, updates, windows, emit, log });

  const pageErrorLog = createRendererErrorLog(fileLog.write);

  const latencyProbe = createLatencyProbe({
    // Goes through the signed-in read. When nobody is signed in it fails, and the probe then
    // answers null instead of an error.
    listGeos: () => kelvaneGet('/v1/geos'),
    serviceOrigin: URL.parse(site.apiBase)?.origin,
    // A partition of its own keeps the measurements apart from the traffic of the main one.
    fetch: (url, init) => shell.partition('qd-latency-probe').fetch(url, init),
  });

  void localImporter.sweep();
  // The same discarding also happens when the page is left and at sign-out.
  onQuit(() => localImporter.discardAll());

  const pasteFolder = createPasteFolder({ temp: app.paths.temp, grant: grants.grant });
  void pasteFolder.sweep();
  onQuit(pasteFolder.remove);
  const pasteWatch = createPasteWatch();

  const ipc = { shell, host, log };
  // The local services are spread first, so an entry named below would win over one of the same
  // name among them.
  registerIpc(
    ipc,
    createHandlers({
      ...local,
      app,
      system,
      platform,
      mainWindow,
      // Notes the target before the window comes up. The window keeper holds the same
      // pendingOpens, so a page that must first be opened can still be given it.
      openSession(target) {
        pendingOpens.openSession(target);
        showWindow();
      },
      openRoute(route) {
        pendingOpens.openRoute(route);
        showWindow();
      },
      auth,
      authReady,
      deviceId: options.deviceId,
      preview,
      systemPrefs,
      notifyAuth,
      quitGuard: quitControl,
      latencyProbe,
      grants,
      pasteFolder,
      pasteWatch,
      captureScreen: createScreenCapture({
        system,
        mainWindow,
        platform,
        temp: app.paths.temp,
        confirm: (dialog) => confirm(dialogParent, dialog),
      }),
      dialogParent,
      home: app.paths.home,
      site: { apiBase: site.apiBase, legal: legalLinksOf(site) },
      features: shell.features,
      helperBundled: !app.packaged || findHelper(options) !== null,
      testLanguages: test?.languages,
    }),
  );
  registerGrantFile(ipc, grants);

  // The tray follows the preference once the file is read; the window doesn't wait for that.
  void systemPrefs.load().then(followPrefs);
  const devTools = !app.packaged || APP_VARIANT === 'beta';
  app.setMenu(menuTemplate({ appName: app.name, packaged: app.packaged, devTools, platform }));
  showWindow();

  // Runs for every window that is opened, so the listeners belong to that window's page and are
  // attached anew each time.
  function openWindow(): AppWindow {
    const window = createMainWindow({
      shell,
      bridgeScript: path.join(distDir, 'bridge.js'),
      site: previewPolicy,
      test,
      log,
    });
    watchWebContents(window.page, 'main', log, true);
    window.page.on('console', pageErrorLog);
    window.page.on('paste', pasteWatch.note);
    window.page.onUnsaved(() => confirmLoss(dialogParent));
    return window;
  }

  // The order matters. While quitting, 'close' must win, or a kept tray icon would turn the close
  // into a hide and the app would stay. Hiding also needs a tray that is active, not merely
  // wanted. Example: with the preference on but no active tray, an app that outlives its window
  // gets 'close'.
  function closeMeans(): 'close' | 'hide' | 'quit' {
    if (quitControl.isQuitting()) return 'close';
    if (!test && systemPrefs.keepInMenuBar() && tray.active()) return 'hide';
    // Where the app ends with its window, the user is asked about running sessions before it goes.
    return options.outlivesWindow ? 'close' : 'quit';
  }

  // Ends what was begun on behalf of a page that is gone, or of a user who has signed out. Nothing
  // is awaited.
  function dropPageWork(): void {
    dialogs.dropAll();
    preview.closeAll();
    uploader.cancelAll();
    attachCopier.cancelAll();
    void localImporter.discardAll();
  }

  // Tells the page first, then clears up after a sign-out: the page's work, the badge and the
  // stored data of the previews. The helper is told of both directions. After a sign-in the window
  // takes the focus, as the sign-in pages are shown in the browser.
  function onAuthChange(signedIn: boolean): void {
    emit('auth:changed', { signedIn });
    if (!signedIn) {
      dropPageWork();
      app.setBadge(0);
      // A failure here is logged and doesn't hold up the rest of the sign-out.
      preview.clearStorage().catch((error: unknown) => {
        log(`[preview] 清理预览分区失败：${String(error)}`);
      });
    }
    helper.authChanged();
    if (signedIn) mainWindow()?.focus();
  }

  return {
    showWindow,
    // Leaves the helper and the temporary files alone; those are ended by the tasks given to
    // onQuit.
    end() {
      windows.end();
      tray.setEnabled(false);
    },
  };
}

/** The packaged pages, their way to the service, and nobody else on it. */
function servePages({ shell, distDir, site: { apiBase }, test, log }: ServicesOptions): void {
  // The same partition whose fetch serves the sign-in and the API calls.
  const partition = shell.partition(MAIN_PARTITION);
  handleBundleProtocol(partition, {
    rendererDir: path.join(distDir, 'renderer'),
    apiBase,
    csp: buildCsp({ apiBase, blobOrigin: BLOB_ORIGIN, previewDomain: PREVIEW_BASE_DOMAIN }),
  });
  rewriteWsOrigin(partition, apiBase);
  guardProxyInitiator(partition, test?.url, log);
}

function createAuth(
  { shell, distDir, site, test, platform, log, deviceId }: ServicesOptions,
  onChange: (signedIn: boolean) => void,
): HostAuth {
  // A fixed token skips the cipher and the stored sign-in altogether.
  if (test?.token) return createFixedTokenAuth(test.token, onChange);

  const { app, system } = shell;
  const cipher = signInCipher({
    secrets: system.secrets,
    isPackaged: app.packaged,
    site,
    keyFile: path.resolve(distDir, '../../../.local/sign-in-key'),
  });
  return new DesktopAuth({
    gatewayBase: site.gatewayBase,
    consoleBase: site.consoleBase,
    deviceId: deviceId.get,
    deviceName: deviceName(),
    store: createFileSecretStore(path.join(app.paths.userData, 'auth'), cipher),
    fetch: shell.partition(MAIN_PARTITION).fetch,
    openExternal: system.openExternal,
    onChange,
    log,
    platform,
  });
}
