import type { Rect } from '@qd/core/ipc/records.ts';
import { isAllowedFrameNavigation, type PreviewSite } from '@qd/core/platform/previewPolicy.ts';
import type { Frame, Page } from '@qd/shell/page.ts';
import type { Download, Partition } from '@qd/shell/partition.ts';
import type { Shell } from '@qd/shell/shell.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { APP_ENTRY, type TestMode } from '../config.ts';
import { markGuarded } from '../page/guards.ts';
import type { Log } from '../log/fileLog.ts';
import { originForLog } from '../log/summary.ts';
import { isTrustedOrigin } from '../page/trustedOrigin.ts';
import { isSafeExternalUrl } from '../ipc/validate.ts';
import { createWindowOpenPolicy } from '../links/windowOpen.ts';

export interface MainWindowOptions {
  shell: Pick<Shell, 'openWindow' | 'partition' | 'system'>;
  /** File of the script that gives the page its way to the host. */
  bridgeScript: string;
  /** Where the previews come from that the interface may embed. */
  site: PreviewSite;
  test: TestMode | null;
  log: Log;
}

/** Holds the interface's storage; its rules apply to nothing else. */
export const MAIN_PARTITION = 'persist:main';
/** Where macOS draws the window's buttons: inside the interface's top bar. */
export const TRAFFIC_LIGHTS: Readonly<Rect> = { x: 19, y: 16, width: 52, height: 14 };

const ALLOWED_PERMISSIONS = ['clipboard-sanitized-write'];

/** Opens the window with the interface, which can neither leave nor open another window. */
export function createMainWindow(options: MainWindowOptions): AppWindow {
  const { shell, bridgeScript, test, log } = options;
  hardenSession(shell.partition(MAIN_PARTITION), test?.url, log);
  const window = shell.openWindow({
    partition: MAIN_PARTITION,
    width: 1280,
    height: 820,
    ...test?.size,
    minWidth: 960,
    minHeight: 600,
    background: '#ffffff',
    bridgeScript,
    windowButtons: { x: TRAFFIC_LIGHTS.x, y: TRAFFIC_LIGHTS.y },
  });
  const { page } = window;
  guardPage(page, options);
  // Screenshots are taken of a window that never shows, so its page must not slow down.
  if (test) page.setThrottling(false);
  else window.on('ready-to-show', () => window.show());
  page.load(test?.url ?? APP_ENTRY);
  return window;
}

/** The main window. Fails when it is gone. */
export function requireWindow<Window extends Pick<AppWindow, 'destroyed'>>(
  window: Window | null,
): Window {
  if (!window || window.destroyed) throw new Error('主窗口不存在');
  return window;
}

function guardPage(page: Page, { shell, site, test, log }: MainWindowOptions): void {
  const mayOpen = createWindowOpenPolicy(test?.url);

  function openOutside(url: string): void {
    shell.system.openExternal(url).catch(() => {
      log(`[window] 无法打开系统浏览器：${originForLog(url)}`);
    });
  }

  page.onWindowOpen((request) => {
    if (mayOpen(request, performance.now())) openOutside(request.url);
  });
  page.on('will-navigate', ({ url, isMainFrame, frame, prevent }) => {
    if (isMainFrame) {
      if (isTrustedOrigin(url, test?.url)) return;
      prevent();
      if (isSafeExternalUrl(url)) openOutside(url);
    } else if (!test && shouldBlockFrameNavigation(url, frame, site)) {
      prevent();
      log(`[window] 拦下 iframe 导航：${originForLog(url)}`);
    }
  });
  markGuarded(page);
}

/** Judges the frames that the interface embeds. What these embed in their turn is their own affair. */
function shouldBlockFrameNavigation(url: string, frame: Frame | null, site: PreviewSite): boolean {
  const isDeeper = Boolean(frame?.parent?.parent);
  return !isDeeper && !isAllowedFrameNavigation(url, site);
}

/** Permissions and downloads are for the interface itself, never for what it embeds. */
function hardenSession(partition: Partition, testUrl: string | undefined, log: Log): void {
  partition.allowPermissions(
    (permission, { url, isMainFrame }) =>
      ALLOWED_PERMISSIONS.includes(permission) && isMainFrame && isTrustedOrigin(url, testUrl),
  );
  partition.allowDownloads((download) => {
    if (isAllowedMainDownload(download, testUrl)) return true;
    const initiator = download.initiatorOrigin || '（空）';
    const frame = download.frame?.origin ?? '（无）';
    log(`[window] 拦下内嵌页面的下载：发起源 ${initiator}，frame ${frame}`);
    return false;
  });
}

function isAllowedMainDownload({ initiatorOrigin, frame }: Download, testUrl?: string): boolean {
  return !frame?.parent && isTrustedOrigin(`${initiatorOrigin}/`, testUrl);
}
