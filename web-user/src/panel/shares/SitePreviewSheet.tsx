import { useAppServices } from '#app/AppServicesProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Icon, Status } from '#kit/ui/index.ts';
import { PREVIEW_FRAME_SANDBOX } from '../preview/model/index.ts';
import { PreviewErrorNotice } from './PreviewErrorNotice.tsx';
import { siteLabel } from './shareLabels.ts';
import './shares.css';
import { shareTexts as texts } from './shareTexts.ts';
import { usePreviewWindow } from './usePreviewWindow.ts';
import { useSitePreview } from './useSitePreview.ts';

export interface SitePreviewSheetProps {
  projectId: string;
  port: number;
  onClose: () => void;
  onShare: () => void;
}

/** One running site of a project, shown without leaving the project's page. */
export function SitePreviewSheet(props: SitePreviewSheetProps) {
  const { projectId, port, onClose, onShare } = props;
  const t = useT();
  const { openExternal } = useAppServices().platform;
  const { open, opening, error } = usePreviewWindow();
  const { view, source, frameRef, reconnect } = useSitePreview({
    projectId,
    port,
    onOpenWindow(target) {
      if ('url' in target) openExternal(target.url);
      else void open({ project_id: projectId, port, path: target.path });
    },
    onEscape: onClose,
  });
  const addr = siteLabel(port);

  return (
    <Dialog
      title={t(texts.sheetTitle)}
      width={520}
      height={540}
      closable
      className="site-sheet"
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button onClick={onClose}>{t(commonWords.close)}</Button>
          {view === 'ready' && <Button onClick={onShare}>{t(texts.share)}</Button>}
        </>
      }
    >
      <div className="site-view" data-testid="site-preview" data-state={view}>
        {source && (view === 'preparing' || view === 'ready') && (
          <iframe
            key={source.attempt}
            ref={frameRef}
            src={source.url}
            title={t(texts.previewOf, { addr })}
            sandbox={PREVIEW_FRAME_SANDBOX}
            referrerPolicy="no-referrer"
            // It has to load meanwhile, which a frame without a place in the page may not do.
            data-hidden={view === 'preparing' || undefined}
          />
        )}
        {view === 'preparing' && (
          <Status as="div" className="empty">
            <Icon name="cloud" size={22} />
            <b>{t(texts.preparing)}</b>
            <p>{addr}</p>
          </Status>
        )}
        {view === 'failed' && (
          <div className="empty">
            <Icon name="cloud-off" size={22} />
            <b>{t(texts.cantConnect)}</b>
            <p>{t(texts.retried)}</p>
            <Button variant="primary" autoFocus onClick={reconnect}>
              {t(commonWords.reconnect)}
            </Button>
          </div>
        )}
        {view === 'blocked' && (
          <div className="empty">
            <Icon name="globe" size={22} />
            <b>{t(texts.noEmbed)}</b>
            <p>{addr}</p>
            <Button
              variant="primary"
              autoFocus
              busy={opening !== undefined}
              onClick={() => void open({ project_id: projectId, port })}
            >
              <Icon name="external" size={14} />
              {t(commonWords.openInBrowser)}
            </Button>
            {error !== undefined && <PreviewErrorNotice error={error} />}
          </div>
        )}
      </div>
    </Dialog>
  );
}
