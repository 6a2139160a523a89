import type { PreviewKind } from '@qd/core/platform/previewPolicy.ts';
import type { System } from '@qd/shell/system.ts';
import type { Log } from '../log/fileLog.ts';
import { originForLog } from '../log/summary.ts';
import { isSafeExternalUrl } from '../ipc/validate.ts';
import { createFrameQuota } from '../links/windowOpen.ts';

const PREVIEW_OPEN_INTERVAL_MS = 1000;

/**
 * Opens what views ask for in the system browser, not faster than a user may want it. One for all
 * views of a run.
 */
export function createExternalOpener(system: Pick<System, 'openExternal'>, log: Log) {
  const mayOpen = createExternalQuota();

  return (url: string, kind: PreviewKind): void => {
    if (!mayOpen(url, kind, performance.now())) return;
    system.openExternal(url).catch(() => {
      log(`[preview] 无法打开系统浏览器：${originForLog(url)}`);
    });
  };
}

/** An outside site gets no more than a frame of the interface. */
export function createExternalQuota() {
  const takeFrameQuota = createFrameQuota();
  let lastPreviewOpenMs = -Infinity;

  return (url: string, kind: PreviewKind, nowMs: number): boolean => {
    if (!isSafeExternalUrl(url)) return false;
    if (kind === 'external') return takeFrameQuota(nowMs);
    if (nowMs - lastPreviewOpenMs <= PREVIEW_OPEN_INTERVAL_MS) return false;
    lastPreviewOpenMs = nowMs;
    return true;
  };
}
