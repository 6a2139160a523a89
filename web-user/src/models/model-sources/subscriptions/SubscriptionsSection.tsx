import type { ModelConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { useEffect, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useLatest, useToast } from '#kit/ui/index.ts';
import { providerName, subscriptionName } from '#models/model-choice/index.ts';
import { isSameAccount } from '../assistant-model/index.ts';
import { sortAccountsByProvider } from '../providers/index.ts';
import { ConnectDialog } from './ConnectDialog.tsx';
import { ProviderDialog } from './ProviderDialog.tsx';
import { RenameSubscriptionDialog } from './RenameSubscriptionDialog.tsx';
import type { HarnessOfProvider } from './subscriptionProviders.ts';
import { SubscriptionRow } from './SubscriptionRow.tsx';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface SubscriptionsSectionProps {
  cfg: ModelConfig;
  /** The user may connect subscriptions. */
  open: boolean;
  harnessOf: HarnessOfProvider;
  /** A new account's provider is being chosen. */
  picking: boolean;
  onPicking: (isPicking: boolean) => void;
  /** Puts the configuration in place that the service answered with. */
  setCfg: (config: ModelConfig) => void;
  /** Loads the configuration again. Never fails. */
  reload: () => Promise<void>;
}

/** A sign-in that the user wants: to an account again, or to a new one. */
interface Connecting {
  provider: string;
  account?: SubscriptionAccount;
  name?: string;
  assistant?: string | undefined;
}

interface Connected extends Connecting {
  login: SubscriptionLogin;
}

/** The rows of the user's subscription accounts, and the dialogs that add and change them. */
export function SubscriptionsSection(props: SubscriptionsSectionProps) {
  const { cfg, open, harnessOf, picking, onPicking, setCfg, reload } = props;
  const t = useT();
  const toast = useToast();
  const [renaming, setRenaming] = useState<SubscriptionAccount>();
  const [connecting, setConnecting] = useState<Connecting>();
  const [connected, setConnected] = useState<Connected>();
  const { subscriptions = [] } = cfg;

  // The list as it is by then tells whose account it became.
  const announce = useLatest(({ provider, account, name, login }: Connected) => {
    const id = account?.account_id ?? login.account_id ?? '';
    const found = subscriptions.find(({ account_id }) => isSameAccount(account_id, id)) ?? account;
    const hint = found?.account_hint ?? '';
    const values = { name: found ? subscriptionName(found) : name || providerName(provider), hint };
    if (account) toast(t(texts.reconnected, values));
    else toast(t(hint ? texts.connectedHint : texts.connected, values));
  });
  useEffect(() => {
    if (connected) announce.current(connected);
  }, [connected, announce]);

  async function finish(wanted: Connecting, login: SubscriptionLogin): Promise<void> {
    setConnecting(undefined);
    await reload();
    setConnected({ ...wanted, login });
  }

  return (
    <>
      {sortAccountsByProvider(subscriptions).map((account) => {
        const { account_id, provider } = account;
        return (
          <SubscriptionRow
            key={account_id}
            account={account}
            hasSiblings={subscriptions.some(
              (other) => other !== account && other.provider === provider,
            )}
            canReconnect={open}
            onConfig={setCfg}
            onAssistantChanged={(config) => (config ? setCfg(config) : void reload())}
            onReconnect={() => setConnecting({ provider, account })}
            onRename={() => setRenaming(account)}
          />
        );
      })}
      {picking && open && (
        <ProviderDialog
          providers={cfg.available_providers ?? []}
          subs={subscriptions}
          harnessOf={harnessOf}
          withAssistant
          autoSwitch={cfg.auto_source_fallback === true}
          onClose={() => onPicking(false)}
          onPick={(provider, name, assistant) => {
            onPicking(false);
            setConnecting({ provider, name, assistant });
          }}
        />
      )}
      {connecting && open && (
        <ConnectDialog
          {...connecting}
          harnessOf={harnessOf}
          onClose={() => setConnecting(undefined)}
          onDone={(login) => void finish(connecting, login)}
        />
      )}
      {renaming && (
        <RenameSubscriptionDialog
          account={renaming}
          subs={subscriptions}
          onClose={() => setRenaming(undefined)}
          onDone={(config, name) => {
            setCfg(config);
            setRenaming(undefined);
            toast(t(texts.renamed, { name }));
          }}
        />
      )}
    </>
  );
}
