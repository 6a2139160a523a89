import type { PreviewEvent } from '@qd/core/ipc/records.ts';
import {
  browserUserAgent,
  nativeNavigation,
  type PreviewKind,
  type PreviewPolicy,
} from '@qd/core/platform/previewPolicy.ts';
import { LOAD_ABORTED, type Page } from '@qd/shell/page.ts';
import type { Shell } from '@qd/shell/shell.ts';
import type { AppWindow, View } from '@qd/shell/window.ts';
import { markGuarded } from '../page/guards.ts';
import type { Log } from '../log/fileLog.ts';
import { originForLog } from '../log/summary.ts';

export interface PreviewViewOptions {
  shell: Pick<Shell, 'app' | 'partition' | 'system'>;
  policy: PreviewPolicy;
  /** Called for each new view's page before it loads. */
  onCreated: (page: Page, kind: PreviewKind) => void;
  log: Log;
  window: AppWindow;
  tabId: string;
  kind: PreviewKind;
  openExternal: (url: string, kind: PreviewKind) => void;
  emit: (event: PreviewEvent) => void;
}

/** In memory, so that nothing outlives the run. No page in them gets a permission or a download. */
export const PREVIEW_PARTITIONS: Readonly<Record<PreviewKind, string>> = {
  preview: 'qd-preview',
  external: 'qd-browse',
};

/** Adds a page over the window that stays with its kind of addresses and leaves others alone. */
export function addPreviewView(options: PreviewViewOptions): View {
  const { shell, policy, log, window, tabId, kind, openExternal, emit } = options;
  const partition = shell.partition(PREVIEW_PARTITIONS[kind]);
  if (kind === 'external') {
    partition.userAgent = browserUserAgent(partition.userAgent, shell.app.name);
  }
  const view = window.addView({ partition: PREVIEW_PARTITIONS[kind] });
  const { page } = view;
  options.onCreated(page, kind);

  page.onWindowOpen(({ url }) => openExternal(url, kind));
  page.on('will-navigate', ({ url, isMainFrame, prevent }) => {
    const verdict = nativeNavigation(kind, url, isMainFrame, policy);
    if (verdict === 'allow') return;

    prevent();
    const place = kind === 'external' ? '外站' : '预览';
    const frame = isMainFrame ? '' : '子 frame ';
    log(`[preview] 拦下${place}视图${frame}导航：${originForLog(url)}`);
    if (verdict === 'external') openExternal(url, kind);
  });
  markGuarded(page);

  page.on('navigated', ({ url }) => emit({ tabId, type: 'navigated', url }));
  page.on('navigated-in-page', ({ url, isMainFrame }) => {
    if (isMainFrame) emit({ tabId, type: 'navigated', url });
  });
  page.on('title', (title) => emit({ tabId, type: 'title', title }));
  page.on('renderer-gone', () => emit({ tabId, type: 'crashed' }));
  page.on('load-failed', ({ code, url, isMainFrame }) => {
    if (isMainFrame && code !== LOAD_ABORTED) emit({ tabId, type: 'loadFailed', url });
  });
  return view;
}
