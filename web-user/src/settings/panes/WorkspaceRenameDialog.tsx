import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { useId, useRef, useState, type FormEvent } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import { useSettingsHost } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Field, Input, useToast } from '#kit/ui/index.ts';
import { workspaceTexts as texts } from './workspaceTexts.ts';

const MAX_LENGTH = 64;

export interface WorkspaceRenameDialogProps {
  current: string;
  onClose: () => void;
}

export function WorkspaceRenameDialog({ current, onClose }: WorkspaceRenameDialogProps) {
  const t = useT();
  const formId = useId();
  const toast = useToast();
  const { call } = useSettingsEnv();
  const { me, reloadWorkspace } = useSettingsHost();
  const [text, setText] = useState(current);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<unknown>();
  const isClosed = useRef(false);
  const name = text.trim();

  function close(): void {
    // A save that is still under way must not close a dialog that was opened after this one.
    if (!isClosed.current) onClose();
    isClosed.current = true;
  }

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (isSaving || !name) return;
    if (name === current) {
      close();
      return;
    }
    setIsSaving(true);
    setError(undefined);
    try {
      const { workspace_id } = me.workspace;
      await call('workspace.UpdateSettings', { workspace_id, settings: { name } });
      await reloadWorkspace?.();
      toast(t(commonWords.saved));
      close();
    } catch (failure) {
      setError(failure);
    } finally {
      setIsSaving(false);
    }
  }

  const errorText = isApiErrorCode(error, 'NOT_IMPLEMENTED')
    ? t(texts.comingSoon)
    : error !== undefined && uiErrorText(error);
  return (
    <Dialog
      title={t(texts.rename)}
      width={480}
      closable
      onClose={close}
      footer={
        <>
          <span className="sp" />
          <Button onClick={close}>{t(commonWords.cancel)}</Button>
          <Button type="submit" form={formId} variant="primary" busy={isSaving} disabled={!name}>
            {t(commonWords.save)}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={(event) => void save(event)}>
        <Field label={t(commonWords.name)} error={errorText || (!name && t(texts.emptyName))}>
          <Input
            aria-label={t(texts.workspaceName)}
            autoComplete="off"
            maxLength={MAX_LENGTH}
            value={text}
            onFocus={({ target }) => target.select()}
            onChange={({ target }) => {
              setText(target.value);
              setError(undefined);
            }}
          />
        </Field>
      </form>
    </Dialog>
  );
}
