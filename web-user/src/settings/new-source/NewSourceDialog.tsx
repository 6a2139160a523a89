/*
 * Shows the steps for one request: connecting a subscription, or entering an API key. Either way
 * the request learns the outcome through `close` or `finish`, so the two kinds of dialog needn't
 * know of requests. A subscription first needs the model config, to see whether there is any
 * provider to connect.
 */
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { ByokSheet, NewSubscriptionSteps } from '#models/model-sources/index.ts';
import { LeadToAccount } from './LeadToAccount.tsx';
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

/** Needs to know what can be connected. */
function NewSubscription({ onClose, onDone }: StepsProps) {
  const { call } = useSettingsEnv();
  const { data: config, loading } = useAsyncData(() => call('account.GetModelConfig', {}), []);
  if (config?.available_providers?.length) {
    return <NewSubscriptionSteps config={config} onClose={onClose} onDone={onDone} />;
  }
  // Waits for the answer, because LeadToAccount closes the request as soon as it mounts. No config
  // and an empty provider list end here alike.
  return !loading && <LeadToAccount onClose={onClose} />;
}
