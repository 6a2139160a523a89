/*
 * Asks how a project should be synced and passes the chosen mode to `onStart`, which does the
 * actual work. While that runs, the choices are disabled and the dialog can't be left. A rejection
 * is shown as a banner and the user may try again. Success doesn't close anything here, because
 * removing the dialog is up to its owner.
 */
import type { SyncMode } from '@qd/contracts/sync.ts';
import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions, Icon, RadioChoices } from '#kit/ui/index.ts';
import { modeTexts } from '../options/syncModes.ts';
import './firstSync.css';
import { FIRST_SYNC_MODES, firstSyncTexts as texts, syncErrorText } from './firstSyncTexts.ts';

export interface FirstSyncDialogProps {
  projectName: string;
  /** Lets the user pick the folder. Whoever draws the dialog takes it away once that has succeeded. */
  onStart: (mode: SyncMode) => Promise<void>;
  onClose: () => void;
}

/** Offers to bring a project into the cloud that is only on this computer. */
export function FirstSyncDialog({ projectName: name, onStart, onClose }: FirstSyncDialogProps) {
  const t = useT();
  // Starts on one of the values in `FIRST_SYNC_MODES`; with any other, no option would be selected
  // at first.
  const [mode, setMode] = useState<SyncMode>('auto');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<unknown>();

  async function start(): Promise<void> {
    setIsBusy(true);
    // Clears the banner of the last attempt, so an attempt that ends without a folder or an error
    // leaves no outdated message behind.
    setError(undefined);
    try {
      await onStart(mode);
    } catch (failure) {
      // Keeps the raw failure; it is turned into text during rendering, in the language in use
      // then.
      setError(failure);
    }
    // Reached after a failure and after `onStart` resolves alike. The latter also happens when the
    // user merely left the folder picker, and the buttons must work again then.
    setIsBusy(false);
  }

  function leave(): void {
    // Serves the close button and Cancel alike, so neither can report "not started" while the
    // folder is still being granted.
    if (!isBusy) onClose();
  }

  return (
    <Dialog
      title={t(texts.title)}
      closable
      onClose={leave}
      footer={
        <DialogActions isBusy={isBusy} onCancel={leave}>
          <Button variant="primary" busy={isBusy} onClick={start}>
            {t(commonWords.upload)}
          </Button>
        </DialogActions>
      }
    >
      <p className="fsy-body">{t(texts.body, { name })}</p>
      <p className="fsy-folder">
        <Icon name="folder" />
        {t(texts.next, { name })}
      </p>
      <RadioChoices
        label={t(modeTexts.title)}
        name="first-sync-mode"
        value={mode}
        onChange={setMode}
        disabled={isBusy}
        options={FIRST_SYNC_MODES.map(({ value, title, desc }) => ({
          value,
          title: t(title),
          desc: t(desc),
        }))}
      />
      <small className="fsy-body">{t(texts.finePrint)}</small>
      {error !== undefined && <Banner tone="danger">{t(syncErrorText(error).text)}</Banner>}
    </Dialog>
  );
}
