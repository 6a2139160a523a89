import type { User } from '@qd/contracts/workspace.ts';
import { useId, useState, type FormEvent } from 'react';
import { accountTexts as texts } from '#account/accountTexts.ts';
import { comingSoonText } from '#account/plus/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Field, Input } from '#kit/ui/index.ts';

const MAX_LENGTH = 64;

export interface EditNameDialogProps {
  current: string;
  onSaved: (user: User) => void;
  onClose: () => void;
}

export function EditNameDialog({ current, onSaved, onClose }: EditNameDialogProps) {
  const t = useT();
  const formId = useId();
  const { call } = useSettingsEnv();
  const [text, setText] = useState(current);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<unknown>();
  const display_name = text.trim();
  const canSave = display_name !== '' && display_name !== current;
  const failure = error === undefined ? undefined : comingSoonText(error, t);

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!canSave || isSaving) return;
    setIsSaving(true);
    setError(undefined);
    try {
      onSaved(await call<User>('account.UpdateProfile', { display_name }));
    } catch (reason) {
      setError(reason);
      setIsSaving(false);
    }
  }

  return (
    <Dialog
      title={t(texts.editName)}
      onClose={() => {
        if (!isSaving) onClose();
      }}
      footer={
        <>
          <span className="sp" />
          <Button disabled={isSaving} onClick={onClose}>
            {t(texts.cancel)}
          </Button>
          <Button type="submit" form={formId} variant="primary" busy={isSaving} disabled={!canSave}>
            {t(texts.save)}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={(event) => void save(event)}>
        <Field
          label={t(texts.name)}
          hint={failure?.pending && failure.text}
          error={!failure?.pending && failure?.text}
        >
          <Input
            autoComplete="off"
            maxLength={MAX_LENGTH}
            value={text}
            onFocus={({ target }) => target.select()}
            onChange={({ target }) => setText(target.value)}
          />
        </Field>
      </form>
    </Dialog>
  );
}
