import type { ModelConfig } from '@qd/contracts/models.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useLatest } from '#kit/ui/index.ts';
import { openAccountSettings } from '#models/model-choice/index.ts';
import {
  ByokSheet,
  ConnectDialog,
  ProviderDialog,
  useHarnessOfProvider,
} from '#models/model-sources/index.ts';
import type { SourceRequest, SourceRequests } from './sourceRequests.ts';

export interface NewSourceDialogProps {
  request: SourceRequest;
  requests: SourceRequests;
}

export function NewSourceDialog({ request, requests }: NewSourceDialogProps) {
  const steps = {
    onClose: () => requests.close(request),
    onDone: () => requests.finish(request),
  };
  return (
    <SettingsBridge>
      {request.kind === 'sub' ? (
        <NewSubscription {...steps} />
      ) : (
        <ByokSheet onClose={steps.onClose} onSaved={steps.onDone} />
      )}
    </SettingsBridge>
  );
}

interface StepsProps {
  onClose: () => void;
  onDone: () => void;
}

/** Needs to know what can be connected. If nothing can, the account's settings tell more. */
function NewSubscription({ onClose, onDone }: StepsProps) {
  const { bus } = useAppServices();
  const { call } = useSettingsEnv();
  const { data: config, loading } = useAsyncData(
    () => call<ModelConfig>('account.GetModelConfig', {}),
    [],
  );
  const canConnect = Boolean(config?.available_providers?.length);
  const isHopeless = !loading && !canConnect;
  const latestClose = useLatest(onClose);

  useEffect(() => {
    if (!isHopeless) return;
    openAccountSettings(bus);
    latestClose.current();
  }, [isHopeless, bus, latestClose]);

  return config && canConnect && <SubscriptionSteps {...{ config, onClose, onDone }} />;
}

interface PickedProvider {
  provider: string;
  name: string;
  assistant: string | undefined;
}

function SubscriptionSteps({ config, onClose, onDone }: StepsProps & { config: ModelConfig }) {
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
