import type { ModelConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import { useEffect, useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, errorMessage } from '#kit/ui/index.ts';
import { subscriptionName } from '#models/model-choice/index.ts';
import { accountLabel, modelAccountErrorText, validateAccountName } from '../providers/index.ts';
import { SubNameField } from './SubNameField.tsx';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface RenameSubscriptionDialogProps {
  account: SubscriptionAccount;
  /** All of them: no two have the same name. */
  subs: readonly SubscriptionAccount[];
  onClose: () => void;
  onDone: (config: ModelConfig, name: string) => void;
}

export function RenameSubscriptionDialog(props: RenameSubscriptionDialogProps) {
  const { account, subs, onClose, onDone } = props;
  const t = useT();
  const { call } = useSettingsEnv();
  const field = useRef<HTMLInputElement>(null);
  const [name, setName] = useState(() => subscriptionName(account));
  const [isSaving, setIsSaving] = useState(false);
  /** Why the service didn't take the name. */
  const [refusal, setRefusal] = useState('');
  const { account_id } = account;
  const error = validateAccountName({ name, accounts: subs, accountId: account_id }, t) || refusal;

  useEffect(() => field.current?.select(), []);

  async function save(): Promise<void> {
    if (isSaving || error) return;
    setIsSaving(true);
    try {
      const fields = { account_id, name: name.trim() };
      onDone(await call('account.RenameSubscription', fields), fields.name);
    } catch (failure) {
      setRefusal(modelAccountErrorText(failure, t) ?? errorMessage(failure));
      setIsSaving(false);
      // Nothing can be saved before the name is another one.
      field.current?.focus();
    }
  }

  const close = () => {
    if (!isSaving) onClose();
  };
  return (
    <Dialog
      title={t(texts.renameTitle)}
      desc={accountLabel(account)}
      width={480}
      closable
      onClose={close}
      footer={
        <DialogActions isBusy={isSaving} onCancel={close}>
          <Button
            variant="primary"
            busy={isSaving}
            disabled={error !== ''}
            onClick={() => void save()}
          >
            {t(commonWords.save)}
          </Button>
        </DialogActions>
      }
    >
      <SubNameField
        inputRef={field}
        value={name}
        error={error}
        onChange={(typed) => {
          setName(typed);
          setRefusal('');
        }}
        onEnter={() => void save()}
      />
    </Dialog>
  );
}
