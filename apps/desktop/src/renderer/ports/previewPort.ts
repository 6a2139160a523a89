import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { Rect } from '@qd/core/ipc/records.ts';
import type { NativePreviewHost, PreviewHostPort } from '@qd/core/platform/ports.ts';
import {
  isEmbeddableUrl,
  isExternalBrowseUrl,
  isFrameEmbeddableUrl,
  type PreviewSite,
} from '@qd/core/platform/previewPolicy.ts';
import type { SendToHost } from './hostSender.ts';

export interface PreviewPortOptions {
  bridge: DesktopBridge;
  send: SendToHost;
  /** Runs the callback at the next frame. */
  schedule: (run: () => void) => void;
  /** Without it, links open in the system browser. */
  embed?: PreviewSite;
}

/** Where the host has no views, the page's own frames show the previews that come from the service. */
export function createFramePort(embed?: PreviewSite): PreviewHostPort {
  return { mode: 'iframe', embeddable: (url) => !!embed && isFrameEmbeddableUrl(url, embed) };
}

/** Previews in views of the host. However often the page moves one, the host moves it once a frame. */
export function createPreviewPort({
  bridge,
  send,
  schedule,
  embed,
}: PreviewPortOptions): NativePreviewHost {
  const moves = new Map<string, Rect>();
  let isScheduled = false;

  function flush(): void {
    isScheduled = false;
    const latest = [...moves];
    moves.clear();
    for (const [tabId, bounds] of latest) void send('preview:setBounds', { tabId, bounds });
  }

  return {
    mode: 'native',
    // What follows a move of the same tab takes its place: a late move would undo it.
    show(tabId, url, bounds) {
      moves.delete(tabId);
      return bridge.invoke('preview:show', { tabId, url, bounds });
    },
    setBounds(tabId, bounds) {
      moves.set(tabId, bounds);
      if (!isScheduled) schedule(flush);
      isScheduled = true;
    },
    hide(tabId) {
      moves.delete(tabId);
      void send('preview:hide', { tabId });
    },
    close(tabId) {
      moves.delete(tabId);
      return bridge.invoke('preview:close', { tabId });
    },
    capture: (tabId) => bridge.invoke('preview:capture', { tabId }),
    onEvent: (listener) => bridge.on('preview:event', listener),
    ...(embed && {
      embeddable: (url) => isEmbeddableUrl(url, embed),
      nativeFor: (url) => isExternalBrowseUrl(url, embed),
    }),
  };
}
