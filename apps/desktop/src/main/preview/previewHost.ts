import type { Rect } from '@qd/core/ipc/records.ts';
import { previewKindOf, type PreviewKind } from '@qd/core/platform/previewPolicy.ts';
import type { AppWindow, View } from '@qd/shell/window.ts';
import { requireWindow } from '../window/window.ts';
import { createExternalOpener } from './externalOpens.ts';
import { addPreviewView, PREVIEW_PARTITIONS, type PreviewViewOptions } from './previewView.ts';

export interface PreviewHostOptions extends Pick<
  PreviewViewOptions,
  'shell' | 'policy' | 'onCreated' | 'log' | 'emit'
> {
  mainWindow: () => AppWindow | null;
}

/** The built-in browser's pages, each known by the interface's id of its tab. */
export interface PreviewHost {
  /** `bounds` are in CSS pixels of the interface. Fails for an address that the app doesn't show. */
  show: (tabId: string, url: string, bounds: Rect) => void;
  setBounds: (tabId: string, bounds: Rect) => void;
  hide: (tabId: string) => void;
  close: (tabId: string) => void;
  /** A picture of the page as a data URL. */
  capture: (tabId: string) => Promise<string>;
  closeAll: () => void;
  /** Forgets what all these pages have stored. */
  clearStorage: () => Promise<void>;
}

interface Tab {
  view: View;
  kind: PreviewKind;
  /** The address last asked for, wherever the page has gone since. */
  url: string;
  isVisible: boolean;
  /** It has loaded nothing yet, failed to, or crashed: the same address loads again. */
  isStale: boolean;
}

const MAX_VIEWS = 6;
const MAX_DIM = 16_384;
const CAPTURE_JPEG_QUALITY = 80;

/** Lays pages over the main window, out of the interface's reach. */
export function createPreviewHost(options: PreviewHostOptions): PreviewHost {
  const { shell, mainWindow, emit, policy, log } = options;
  const openExternal = createExternalOpener(shell.system, log);
  /** The tab shown last comes last. */
  const tabs = new Map<string, Tab>();

  function show(tabId: string, url: string, bounds: Rect): void {
    const kind = previewKindOf(url, policy);
    if (!kind) throw new Error('预览地址不在允许范围内');

    // A view can't change its partition, so each kind needs its own.
    if (tabs.get(tabId)?.kind !== kind) close(tabId);
    const tab = tabs.get(tabId) ?? open(tabId, url, kind);
    if (tab.url !== url || tab.isStale) {
      tab.url = url;
      tab.isStale = false;
      tab.view.page.load(url);
    }
    tab.view.setBounds(inWindow(bounds));
    tab.view.setVisible(true);
    tab.isVisible = true;
    tabs.delete(tabId);
    tabs.set(tabId, tab);
    if (tabs.size > MAX_VIEWS) closeOldest();
  }

  function open(tabId: string, url: string, kind: PreviewKind): Tab {
    const view = addPreviewView({
      ...options,
      window: requireWindow(mainWindow()),
      tabId,
      kind,
      openExternal,
      emit(event) {
        // A closed view may still have something to say.
        if (tabs.get(tabId) !== tab) return;
        if (event.type === 'crashed' || event.type === 'loadFailed') tab.isStale = true;
        emit(event);
      },
    });
    const tab: Tab = { view, kind, url, isVisible: false, isStale: true };
    tabs.set(tabId, tab);
    return tab;
  }

  function closeOldest(): void {
    const all = [...tabs];
    const [tabId, tab] = all.find(([, { isVisible }]) => !isVisible) ?? all[0]!;
    if (tab.isVisible) emit({ tabId, type: 'crashed' });
    close(tabId);
  }

  function close(tabId: string): void {
    const tab = tabs.get(tabId);
    tabs.delete(tabId);
    tab?.view.destroy();
  }

  function inWindow(bounds: Rect): Rect {
    return toWindowRect(bounds, mainWindow()?.page.zoom ?? 1);
  }

  return {
    show,
    setBounds: (tabId, bounds) => tabs.get(tabId)?.view.setBounds(inWindow(bounds)),
    hide(tabId) {
      const tab = tabs.get(tabId);
      if (!tab) return;
      tab.view.setVisible(false);
      tab.isVisible = false;
    },
    close,
    async capture(tabId) {
      const tab = tabs.get(tabId);
      if (!tab) throw new Error('预览不存在');
      const picture = await tab.view.page.capture(CAPTURE_JPEG_QUALITY);
      return `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`;
    },
    closeAll: () => [...tabs.keys()].forEach(close),
    async clearStorage() {
      const partitions = Object.values(PREVIEW_PARTITIONS).map((name) => shell.partition(name));
      await Promise.all(partitions.map((partition) => partition.clear()));
    },
  };
}

/** From CSS pixels of the page to pixels of its window, within sane limits. */
export function toWindowRect({ x, y, width, height }: Rect, zoom: number): Rect {
  const factor = Number.isFinite(zoom) && zoom > 0 ? zoom : 1;
  const scale = (length: number, min: number): number =>
    Math.min(Math.max(Math.round(length * factor), min), MAX_DIM);
  return {
    x: scale(x, -MAX_DIM),
    y: scale(y, -MAX_DIM),
    width: scale(width, 0),
    height: scale(height, 0),
  };
}
