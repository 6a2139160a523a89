/*
 * Renders one preview tab as an iframe, with a status screen in its place until the view is 'ok'.
 * useFramedSite supplies the frame's source, its view and its load handler. That view, together
 * with the port of the tab's address, feeds the restart offer, which the status screen then puts
 * before the user.
 */
import { useT } from '#kit/text/useT.ts';
import {
  parseLocalPreviewAddress,
  PREVIEW_FRAME_SANDBOX,
  previewAddressLabel,
  previewStore,
  previewTexts,
} from '../model/index.ts';
import { PreviewStatusScreen } from './PreviewStatusScreen.tsx';
import type { PreviewTabFrameProps } from './PreviewTabFrame.tsx';
import { useFramedSite } from './useFramedSite.ts';
import { useRestartOffer } from './useRestartOffer.ts';

/** A preview tab in a frame of the page. */
export function FramedPreview(props: PreviewTabFrameProps) {
  const { sessionId, tab, active, unavailable, onExt, restart: host } = props;
  const t = useT();
  const { view, source, isPreparing, frameRef, onLoad, disconnect } = useFramedSite(props);
  const { cur } = tab;
  const addr = previewAddressLabel(cur);

  // Serves the screen's retry as well as the restart offer, so on both ways the frame is
  // disconnected before the store opens the tab again.
  function reload(): void {
    disconnect();
    previewStore.reload(sessionId);
  }
  const server = cur !== null && !unavailable ? parseLocalPreviewAddress(cur) : null;
  const restart = useRestartOffer({ port: server?.port, addr, view, active, host, reload });

  return (
    <div
      className="pv-tab"
      role="tabpanel"
      aria-label={addr || t(previewTexts.newTab)}
      hidden={!active}
    >
      {source && (
        <iframe
          key={source.opening}
          ref={frameRef}
          src={source.url}
          title={addr ? t(previewTexts.previewOf, { addr }) : t(previewTexts.preview)}
          sandbox={PREVIEW_FRAME_SANDBOX}
          referrerPolicy="no-referrer"
          hidden={view !== 'load' && view !== 'ok'}
          onLoad={onLoad}
        />
      )}
      {view !== 'ok' && (
        <PreviewStatusScreen
          view={view}
          addr={addr}
          unavailable={unavailable}
          isPreparing={isPreparing}
          restart={restart}
          onExt={onExt}
          isBlank={cur === null}
          onRetry={reload}
        />
      )}
    </div>
  );
}
