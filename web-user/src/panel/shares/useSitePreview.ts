import { useEffect, useReducer, useRef, useState, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useLatest } from '#kit/ui/index.ts';
import {
  createWindowLimit,
  isOtherOriginUrl,
  parseAnnotateMessage,
  parsePreviewShellMessage,
  PREVIEW_LOAD_TIMEOUT_MS,
} from '../preview/model/index.ts';
import { NEW_SITE_PREVIEW, sitePreviewReducer, type SitePreviewState } from './sitePreviewState.ts';

export interface SitePreview {
  view: SitePreviewState['view'];
  /** What the frame loads. Each attempt wants a frame of its own. */
  source: { url: string; attempt: number } | undefined;
  frameRef: RefObject<HTMLIFrameElement | null>;
  reconnect: () => void;
}

export interface SitePreviewOptions {
  projectId: string;
  port: number;
  /** Opens what the site would open in a window: a path of its own, or an address elsewhere. */
  onOpenWindow: (target: { path: string } | { url: string }) => void;
  /** Escape was pressed in the site, which has no use for it. */
  onEscape: () => void;
}

/** Opens a running site for a frame, and tries again when it doesn't show. */
export function useSitePreview(options: SitePreviewOptions): SitePreview {
  const { projectId, port } = options;
  const latest = useLatest(options);
  const [mayOpenWindow] = useState(createWindowLimit);
  const { api } = useAppServices();
  const [{ view, attempt }, dispatch] = useReducer(sitePreviewReducer, NEW_SITE_PREVIEW);
  const [opened, setOpened] = useState<SitePreview['source']>();
  const frameRef = useRef<HTMLIFrameElement>(null);
  const source = opened?.attempt === attempt ? opened : undefined;

  const isPreparing = view === 'preparing';
  useEffect(() => {
    if (!isPreparing) return undefined;
    let isCurrent = true;
    const giveUp = () => dispatch({ type: 'gone', attempt });
    const timer = setTimeout(giveUp, PREVIEW_LOAD_TIMEOUT_MS);

    async function open(): Promise<void> {
      const request = { project_id: projectId, port, frame: true };
      const { url } = await api.call('preview.OpenSite', request);
      if (!isCurrent) return;
      // On the interface's own origin the site could reach all that the user can.
      if (isOtherOriginUrl(url, window.location.origin)) setOpened({ url, attempt });
      else dispatch({ type: 'blocked' });
    }
    open().catch(() => isCurrent && giveUp());

    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [api, projectId, port, isPreparing, attempt]);

  const url = source?.url;
  useEffect(() => {
    if (!url) return undefined;
    const { origin } = new URL(url);
    function receive({ data, origin: from, source: sender }: MessageEvent): void {
      if (from !== origin || sender !== frameRef.current?.contentWindow) return;
      const message = parsePreviewShellMessage(data);
      if (message) dispatch({ type: 'shell', message });
      const wish = parseAnnotateMessage(data);
      if (wish?.kind === 'key') latest.current.onEscape();
      if (wish?.kind === 'open_window' && mayOpenWindow()) latest.current.onOpenWindow(wish);
    }
    window.addEventListener('message', receive);
    return () => window.removeEventListener('message', receive);
  }, [url, latest, mayOpenWindow]);

  return { view, source, frameRef, reconnect: () => dispatch({ type: 'reconnect' }) };
}
