import type { SubscriptionAccount } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, CardChoices, Dialog, DialogActions } from '#kit/ui/index.ts';
import { providerName } from '#models/model-choice/index.ts';
import { AssistantRow, shortModelName } from '../assistant-model/index.ts';
import { modelsTexts } from '../modelsTexts.ts';
import { uniqueAccountName, validateAccountName } from '../providers/index.ts';
import { SubNameField } from './SubNameField.tsx';
import { SubscriptionIcon } from './SubscriptionIcon.tsx';
import { signInKindTexts, type HarnessOfProvider } from './subscriptionProviders.ts';
import './subscriptions.css';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';
import { useNewAssistant } from './useNewAssistant.ts';

export interface ProviderDialogProps {
  /** In the order in which they are shown. */
  providers: readonly string[];
  /** The accounts that there are. */
  subs?: readonly SubscriptionAccount[];
  harnessOf: HarnessOfProvider;
  /** Also asks what the account is to do background work with. */
  withAssistant: boolean;
  /** The service goes on with the next source when one is used up. */
  autoSwitch?: boolean;
  onClose: () => void;
  onPick: (provider: string, name: string, assistant: string | undefined) => void;
}

const NO_ACCOUNTS: readonly SubscriptionAccount[] = [];

/** The first step to a new subscription account: whose it is, and what it is called. */
export function ProviderDialog(props: ProviderDialogProps) {
  const { providers, subs = NO_ACCOUNTS, withAssistant, autoSwitch = false } = props;
  const { harnessOf, onClose, onPick } = props;
  const t = useT();
  const [provider, setProvider] = useState(providers[0] ?? '');
  const [typedNames, setTypedNames] = useState<ReadonlyMap<string, string>>(new Map());
  const assistant = useNewAssistant(provider, withAssistant);

  const name = typedNames.get(provider) ?? uniqueAccountName(subs, provider);
  const error = validateAccountName({ name, accounts: subs }, t);

  function goOn(): void {
    if (!error) onPick(provider, name.trim(), assistant.value);
  }

  return (
    <Dialog
      title={t(modelsTexts.addSubscription)}
      desc={t(texts.addDesc)}
      width={480}
      closable
      onClose={onClose}
      footer={
        <DialogActions onCancel={onClose}>
          <Button variant="primary" className="sub-go" disabled={error !== ''} onClick={goOn}>
            {t(commonWords.continue)}
          </Button>
        </DialogActions>
      }
    >
      <ProviderChoices
        providers={providers}
        harnessOf={harnessOf}
        value={provider}
        onChange={setProvider}
      />
      <SubNameField
        value={name}
        error={error}
        onChange={(typed) => setTypedNames(new Map(typedNames).set(provider, typed))}
        onEnter={goOn}
      />
      {withAssistant && (
        <AssistantRow
          options={assistant.options}
          value={assistant.value}
          defaultModel={assistant.defaultModel}
          placeholder={t(assistant.isLoading ? modelsTexts.assistantPending : commonWords.auto)}
          shorten={shortModelName}
          onPick={assistant.pick}
        />
      )}
      <p className="sub-note">
        {t(autoSwitch ? texts.severalAccountsAuto : texts.severalAccounts)}
      </p>
    </Dialog>
  );
}

interface ProviderChoicesProps {
  providers: readonly string[];
  harnessOf: HarnessOfProvider;
  value: string;
  onChange: (provider: string) => void;
}

function ProviderChoices({ providers, harnessOf, value, onChange }: ProviderChoicesProps) {
  const t = useT();

  function detailOf(provider: string): string {
    const kind = lookUp(signInKindTexts, provider);
    const harness = harnessOf(provider);
    if (!kind) return '';
    return harness ? t(texts.howDefault, { how: t(kind), harness }) : t(kind);
  }

  return (
    <CardChoices
      label={t(texts.providers)}
      options={providers.map((provider) => ({
        value: provider,
        icon: <SubscriptionIcon provider={provider} />,
        title: providerName(provider),
        desc: detailOf(provider),
      }))}
      value={value}
      onChange={onChange}
    />
  );
}
