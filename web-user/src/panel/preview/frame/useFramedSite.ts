import { useEffect, useRef, useState, type RefObject } from 'react';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useLatest } from '#kit/ui/index.ts';
import {
  isLocalPreviewAddress,
  isOtherOriginUrl,
  isSafariLikeBrowser,
  localPreviewUrl,
  makePreviewShellMessage,
  parseAnnotateMessage,
  parsePreviewShellMessage,
  PREVIEW_LOAD_TIMEOUT_MS,
  PREVIEW_PREPARE_RETRIES,
  previewStatusView,
  type PanelMessage,
  type PreviewSender,
  type PreviewShellMessage,
  type PreviewView,
} from '../model/index.ts';
import { frameOpening } from './frameOpening.ts';
import type { PreviewTabFrameProps } from './PreviewTabFrame.tsx';
import { useLocationReports } from './useLocationReports.ts';

export interface FramedSite {
  view: PreviewView;
  /** What the frame loads. Each opening is a new frame, also of the same address. */
  source?: { url: string; opening: number };
  /** The frame has opened again by itself, since nothing answered. */
  isPreparing: boolean;
  frameRef: RefObject<HTMLIFrameElement | null>;
  onLoad: () => void;
  /** The next address opens a new frame, whatever stands in this one. */
  disconnect: () => void;
}

/** The page of the service around a development server. */
interface Connection {
  readonly origin: string;
  readonly port: number;
  readonly send: PreviewSender;
  /** The site can be shown, and led to another page. */
  isReady: boolean;
  hasSpoken: boolean;
}

interface Shown {
  view: PreviewView;
  /** Only time has run out. A page that comes late is shown all the same. */
  isOverdue?: boolean;
}

let openings = 0;

/** Opens a tab's address in a frame, and follows what becomes of it. */
export function useFramedSite(props: PreviewTabFrameProps): FramedSite {
  const { sessionId, tab, unavailable, openSite, direct, restart, onView, bridge } = props;
  const { id, load } = tab;
  const { embeddable } = usePlatform().previewHost;
  const frameRef = useRef<HTMLIFrameElement>(null);
  const connection = useRef<Connection>(undefined);
  /** Where the page itself says it is. */
  const pageUrl = useRef<string>(undefined);
  const [shown, setShown] = useState<Shown>({ view: tab.cur === null ? 'empty' : 'load' });
  const [source, setSource] = useState<FramedSite['source']>();
  const [retries, setRetries] = useState({ load, count: 0 });
  const retryCount = retries.load === load ? retries.count : 0;
  const reportLocation = useLocationReports(sessionId, tab);
  const latest = useLatest({ cur: tab.cur, openSite, restart, embeddable, onView, bridge });
  const isUnavailable = unavailable !== undefined;

  useEffect(() => {
    let isCurrent = true;
    const { cur, ...now } = latest.current;

    function open(view: PreviewView, url?: string): void {
      setShown({ view });
      openings += 1;
      setSource(url === undefined ? undefined : { url, opening: openings });
    }
    /** Leads the frame that there is to another page of the same server. */
    function lead({ send }: Connection, port: number, path: string): void {
      setShown({ view: 'load' });
      send(makePreviewShellMessage('navigate', { path }));
      const giveUp = (isListening: boolean) =>
        isCurrent && !isListening && setShown({ view: 'down' });
      // Whoever can't tell leaves it to the page.
      now.restart?.listening?.(port).then(giveUp, () => undefined);
    }
    async function openServer(port: number, path: string): Promise<void> {
      try {
        const url = await now.openSite(port, path, true);
        if (!isCurrent) return;
        if (!isOtherOriginUrl(url, window.location.origin)) {
          setShown({ view: 'block' });
          return;
        }
        const { origin } = new URL(url);
        const send = (message: PanelMessage) =>
          frameRef.current?.contentWindow?.postMessage(message, origin);
        connection.current = { origin, port, send, isReady: false, hasSpoken: false };
        open('load', url);
      } catch {
        if (isCurrent) setShown({ view: 'down' });
      }
    }

    const opening = frameOpening(cur, {
      isUnavailable,
      direct,
      embeddable: now.embeddable,
      isSafariLike: isSafariLikeBrowser(),
      pageOrigin: window.location.origin,
    });
    const last = connection.current;
    const isElsewhere = cur !== pageUrl.current;
    pageUrl.current = cur ?? undefined;
    if (opening.kind === 'service' && last?.isReady && last.port === opening.port && isElsewhere) {
      lead(last, opening.port, opening.path);
    } else {
      connection.current = undefined;
      switch (opening.kind) {
        case 'screen':
          open(opening.view);
          break;
        case 'outside':
          open('load', opening.url);
          break;
        default:
          open('load');
          void openServer(opening.port, opening.path);
      }
    }
    return () => {
      isCurrent = false;
    };
  }, [latest, sessionId, load, isUnavailable, direct, retryCount]);

  const { view } = shown;
  useEffect(() => {
    if (view !== 'load') return undefined;
    const timer = setTimeout(() => {
      const isSilent = connection.current?.hasSpoken === false;
      if (isSilent && retryCount < PREVIEW_PREPARE_RETRIES) {
        setRetries({ load, count: retryCount + 1 });
        return;
      }
      const isLocal = isLocalPreviewAddress(latest.current.cur ?? '');
      setShown({ view: isLocal ? 'down' : 'block', isOverdue: true });
    }, PREVIEW_LOAD_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, [latest, view, load, retryCount]);

  useEffect(() => latest.current.onView(id, view), [latest, id, view]);

  useEffect(() => {
    function follow(from: Connection, message: PreviewShellMessage): void {
      from.hasSpoken = true;
      if (message.kind === 'status') {
        const reported = previewStatusView(message.status);
        from.isReady = reported === 'load';
        setShown({ view: reported });
        latest.current.bridge.onAnnotatable(id, false);
        return;
      }
      setShown(arrive);
      latest.current.bridge.onAnnotatable(
        id,
        !message.cross_origin && message.annotatable === true,
      );
      if (from.isReady) latest.current.bridge.register(id, from.send);
      if (message.cross_origin) return;
      pageUrl.current = localPreviewUrl(from.port, message.path);
      reportLocation.current(pageUrl.current, message.title || undefined);
    }
    function receive({ data, origin, source: sender }: MessageEvent): void {
      const from = connection.current;
      // The frames of other tabs may show the same server.
      if (!from || origin !== from.origin || sender !== frameRef.current?.contentWindow) return;
      const message = parsePreviewShellMessage(data);
      if (message) {
        follow(from, message);
        return;
      }
      const note = parseAnnotateMessage(data);
      if (note) latest.current.bridge.onEvent(id, from.port, note);
    }
    window.addEventListener('message', receive);
    return () => window.removeEventListener('message', receive);
  }, [latest, id, reportLocation]);

  useEffect(() => {
    const { register, onAnnotatable } = latest.current.bridge;
    return () => {
      register(id, null);
      onAnnotatable(id, false);
    };
  }, [latest, id, source]);

  return {
    view,
    source,
    isPreparing: retryCount > 0,
    frameRef,
    onLoad() {
      if (!connection.current) setShown(arrive);
    },
    disconnect() {
      connection.current = undefined;
    },
  };
}

/** A page is there. It doesn't take back what was said of the server. */
function arrive(shown: Shown): Shown {
  return shown.view === 'load' || shown.isOverdue ? { view: 'ok' } : shown;
}
