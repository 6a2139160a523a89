import type { ModelConfig } from '@qd/contracts/models.ts';
import { useState } from 'react';
import { ConnectDialog } from './ConnectDialog.tsx';
import { ProviderDialog } from './ProviderDialog.tsx';
import { useHarnessOfProvider } from './useHarnessOfProvider.ts';

export interface NewSubscriptionStepsProps {
  /** What can be connected, and what is. */
  config: ModelConfig;
  onClose: () => void;
  onDone: () => void;
}

interface PickedProvider {
  provider: string;
  name: string;
  assistant: string | undefined;
}

/** Adds a subscription: first whose it is, then the sign-in to it. */
export function NewSubscriptionSteps({ config, onClose, onDone }: NewSubscriptionStepsProps) {
  const harnessOf = useHarnessOfProvider();
  const [picked, setPicked] = useState<PickedProvider>();
  return picked ? (
    <ConnectDialog {...picked} harnessOf={harnessOf} onClose={onClose} onDone={onDone} />
  ) : (
    <ProviderDialog
      providers={config.available_providers ?? []}
      subs={config.subscriptions}
      harnessOf={harnessOf}
      withAssistant
      autoSwitch={config.auto_source_fallback === true}
      onClose={onClose}
      onPick={(provider, name, assistant) => setPicked({ provider, name, assistant })}
    />
  );
}
