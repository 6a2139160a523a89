import { useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog } from '#kit/ui/index.ts';
import { libraryErrorText } from './helperFailure.ts';
import { ScopeTag } from './LibraryItemRow.tsx';
import { filled, kindTexts, versionText, type LibraryRow } from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';

export interface LibraryItemDetailProps {
  row: LibraryRow;
  workspaceName: string;
  /** The device that is looked at. */
  machineName?: string;
  /** This item can be taken into the library now. */
  canSync: boolean;
  onClose: () => void;
  onEdit: () => void;
  onSync: () => void;
  /** Its copy in the library is gone. */
  onStopped: () => void;
}

/** Where one item comes from and who has it, and the way to share it or to end that. */
export function LibraryItemDetail(props: LibraryItemDetailProps) {
  const { row, workspaceName, machineName, canSync, onClose, onEdit, onSync, onStopped } = props;
  const { kind, name, version, desc, shared, cloud, device } = row;
  const t = useT();
  const { call } = useSettingsEnv();
  const [step, setStep] = useState<'details' | 'question' | 'stopping'>('details');
  const [wasAsked, setWasAsked] = useState(false);
  const [error, setError] = useState<unknown>();
  const isStopping = step === 'stopping';
  const close = () => {
    if (!isStopping) onClose();
  };

  async function stopSharing(): Promise<void> {
    if (!cloud) return;
    setStep('stopping');
    setError(undefined);
    try {
      await call('plugin.DeletePlugin', { plugin_id: cloud.plugin.plugin_id });
      onStopped();
    } catch (failure) {
      setError(failure);
      setStep('question');
    }
  }

  const details = (
    <>
      <p className="lb-kind">
        <ScopeTag shared={shared} />
        {filled(t(kindTexts[kind]), versionText(version)).join(' · ')}
      </p>
      {desc && <p className="lb-desc">{desc}</p>}
      <dl className="lb-facts">
        <dt>{t(texts.workspace)}</dt>
        <dd>{workspaceName}</dd>
        <dt>{t(texts.availableIn)}</dt>
        <dd>{cloud ? t(texts.cloudTasksHere) : machineName}</dd>
        <dt>{t(texts.source)}</dt>
        <dd>{cloud?.source ?? t(texts.installedOnDevice)}</dd>
      </dl>
      {device?.record.item.has_plaintext_secret && (
        <Banner tone="warning" isLasting>
          {t(texts.plaintextNote)}
        </Banner>
      )}
      {device?.localPath && <Banner isLasting>{t(texts.localPathNote)}</Banner>}
      <p className="lb-note">{t(cloud ? texts.cloudFoot : texts.deviceFoot)}</p>
    </>
  );
  const question = (
    <div className="lb-question">
      <b>{t(texts.stopSharingTitle, { name })}</b>
      <p>{t(texts.stopSharingText)}</p>
      {error !== undefined && (
        <Banner tone="danger">{t(texts.wentWrong, { why: libraryErrorText(error) })}</Banner>
      )}
    </div>
  );

  return (
    <Dialog
      title={name}
      width={520}
      height={360}
      closable
      onClose={close}
      footer={
        step === 'details' ? (
          <>
            {cloud && !cloud.plugin.builtin && (
              <>
                <Button
                  variant="danger"
                  autoFocus={wasAsked}
                  onClick={() => {
                    setStep('question');
                    setWasAsked(true);
                  }}
                >
                  {t(texts.stopSharing)}
                </Button>
                {kind === 'mcp' && <Button onClick={onEdit}>{t(texts.editConfiguration)}</Button>}
              </>
            )}
            <span className="sp" />
            <Button variant={cloud ? 'primary' : 'secondary'} onClick={onClose}>
              {t(commonWords.done)}
            </Button>
            {device && (
              <Button variant="primary" disabled={!canSync} onClick={onSync}>
                {t(texts.syncToWorkspace)}
              </Button>
            )}
          </>
        ) : (
          <>
            <span className="sp" />
            <Button autoFocus disabled={isStopping} onClick={() => setStep('details')}>
              {t(commonWords.cancel)}
            </Button>
            <Button
              className="btn-danger-fill"
              busy={isStopping}
              onClick={() => void stopSharing()}
            >
              {t(texts.stopSharing)}
            </Button>
          </>
        )
      }
    >
      {step === 'details' ? details : question}
    </Dialog>
  );
}
