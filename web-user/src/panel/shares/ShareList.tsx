import type { Share } from '@qd/contracts/share.ts';
import { useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { Badge, Button, Dialog, LoadingIndicator, SettingsRow } from '#kit/ui/index.ts';
import { PreviewErrorNotice } from './PreviewErrorNotice.tsx';
import { SHARE_SCOPES, SHARE_STATUS_LABELS, shareTargetLabel } from './shareLabels.ts';
import './shares.css';
import { shareTexts as texts } from './shareTexts.ts';

export interface ShareListProps {
  projectId: string;
  onClose: () => void;
  /** The user wants another link to the same. */
  onRenew: (share: Share) => void;
}

/** All links to what a project has, with the way to end them. */
export function ShareList({ projectId, onClose, onRenew }: ShareListProps) {
  const t = useT();
  const { api, platform } = useAppServices();
  const list = useRef<HTMLUListElement>(null);
  const [revokeError, setRevokeError] = useState<unknown>();
  const { data, error, reload } = useAsyncData(async () => {
    const request = { project_id: projectId };
    return (await api.call('preview.ListShares', request)).items;
  }, [api, projectId]);

  async function revoke({ share_id }: Share): Promise<void> {
    if (!(await platform.confirm(t(texts.revokeConfirm)))) return;
    try {
      await api.call('preview.RevokeShare', { share_id });
    } catch (failure) {
      setRevokeError(failure);
      return;
    }
    // The button goes away, and must not take the focus with it.
    list.current?.focus();
    await reload();
  }

  return (
    <Dialog
      title={t(texts.myShares)}
      wide
      onClose={onClose}
      footer={
        <>
          <span className="sp" />
          <Button variant="primary" onClick={onClose}>
            {t(commonWords.done)}
          </Button>
        </>
      }
    >
      {error !== undefined ? (
        <PreviewErrorNotice error={error} />
      ) : data === undefined ? (
        <LoadingIndicator label={t(texts.loadingShares)} />
      ) : data.length === 0 ? (
        <p className="share-none">{t(texts.noShares)}</p>
      ) : (
        <ul ref={list} className="share-list" tabIndex={-1}>
          {data.map((share) => (
            <li key={share.share_id}>
              <ShareRow
                share={share}
                onRevoke={() => void revoke(share)}
                onRenew={() => onRenew(share)}
              />
            </li>
          ))}
        </ul>
      )}
      {revokeError !== undefined && <PreviewErrorNotice error={revokeError} />}
    </Dialog>
  );
}

interface ShareRowProps {
  share: Share;
  onRevoke: () => void;
  onRenew: () => void;
}

function ShareRow({ share, onRevoke, onRenew }: ShareRowProps) {
  const t = useT();
  const locale = useLang() === 'zh' ? 'zh-CN' : 'en-US';
  const { scope, status, expires_at } = share;
  const date = new Date(expires_at).toLocaleDateString(locale, { dateStyle: 'medium' });
  return (
    <SettingsRow
      title={shareTargetLabel(share)}
      sub={`${t(SHARE_SCOPES[scope])} · ${t(texts.endsOn, { date })}`}
    >
      <Badge tone={status === 'active' ? 'success' : 'neutral'}>
        {t(SHARE_STATUS_LABELS[status])}
      </Badge>
      {(status === 'active' || status === 'paused') && (
        <Button variant="danger" size="sm" onClick={onRevoke}>
          {t(texts.revoke)}
        </Button>
      )}
      {(status === 'expired' || status === 'paused') && (
        <Button size="sm" onClick={onRenew}>
          {t(texts.shareAgain)}
        </Button>
      )}
    </SettingsRow>
  );
}
