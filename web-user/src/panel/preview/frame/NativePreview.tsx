import type { NativePreviewHost } from '@qd/core/platform/ports.ts';
import { useCallback, useEffect, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useLatest } from '#kit/ui/index.ts';
import {
  directLocalPreviewUrl,
  parseLocalPreviewAddress,
  previewAddressLabel,
  previewStore,
  previewTexts,
  type PreviewView,
} from '../model/index.ts';
import { NativeView, type NativeViewNews } from './NativeView.tsx';
import { PreviewStatusScreen } from './PreviewStatusScreen.tsx';
import type { PreviewTabFrameProps } from './PreviewTabFrame.tsx';
import { useLocationReports } from './useLocationReports.ts';
import { useRestartOffer } from './useRestartOffer.ts';

interface Shown {
  /** The opening that this is about. */
  load: number;
  view: PreviewView;
  /** The page could not be loaded: its server doesn't answer. */
  hasFailed?: boolean;
  isShown?: boolean;
}

/** A preview tab in a view of the host, which lies over the page. */
export function NativePreview(props: PreviewTabFrameProps & { host: NativePreviewHost }) {
  const { sessionId, tab, active, host, direct, onExt, onView, restart: restartHost } = props;
  const { id, cur, load } = tab;
  const t = useT();
  const addr = previewAddressLabel(cur);
  const [last, setShown] = useState<Shown>({ load, view: 'ok' });
  const shown: Shown = last.load === load ? last : { load, view: 'ok' };
  const { view, hasFailed = false, isShown = false } = shown;
  const reportLocation = useLocationReports(sessionId, tab);

  const latestOnView = useLatest(onView);
  useEffect(() => latestOnView.current(id, view), [latestOnView, id, view]);

  const follow = useCallback(
    (news: NativeViewNews) => {
      switch (news.kind) {
        case 'shown':
          setShown({ load, view: 'ok', isShown: true });
          break;
        // Nothing is wrong with the site: it is the app that doesn't show it.
        case 'refused':
          setShown({ load, view: 'block' });
          break;
        case 'crashed':
        case 'loadFailed':
          setShown({ load, view: 'down', hasFailed: news.kind === 'loadFailed' });
          break;
        default:
          // After a failed load the title is that of the browser's own page.
          if (news.title === undefined || view === 'ok') {
            reportLocation.current(news.url, news.title);
          }
      }
    },
    [load, view, reportLocation],
  );

  const reload = () => previewStore.reload(sessionId);
  const server = cur === null ? null : parseLocalPreviewAddress(cur);
  const restart = useRestartOffer({
    port: server?.port,
    addr,
    view,
    active,
    direct: direct && server ? { shown: isShown, hasFailed } : undefined,
    host: restartHost,
    reload,
  });

  return (
    <div
      className="pv-tab"
      role="tabpanel"
      aria-label={addr || t(previewTexts.newTab)}
      hidden={!active}
    >
      <NativeView
        // An opening is a new view, so that one that has crashed comes back.
        key={load}
        host={host}
        viewId={`${sessionId}:${id}`}
        url={directLocalPreviewUrl(cur ?? '') ?? cur ?? ''}
        isVisible={active && view === 'ok'}
        onNews={follow}
      />
      {view !== 'ok' && (
        <PreviewStatusScreen
          view={view}
          addr={addr}
          restart={restart}
          onExt={onExt}
          onRetry={reload}
        />
      )}
    </div>
  );
}
