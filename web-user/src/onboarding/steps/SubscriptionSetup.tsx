import type { ModelConfig } from '@qd/contracts/models.ts';
import { useEffect } from 'react';
import { useT } from '#kit/text/useT.ts';
import { useLatest, useToast } from '#kit/ui/index.ts';
import { NewSubscriptionSteps } from '#models/model-sources/index.ts';
import { onboardingTexts as texts } from './onboardingTexts.ts';

export interface SubscriptionSetupProps {
  cfg: ModelConfig | null;
  done: () => void;
  cancel: () => void;
}

/** Adds a subscription, if there is one that can be added. */
export function SubscriptionSetup({ cfg, done, cancel }: SubscriptionSetupProps) {
  const t = useT();
  const canAdd = Boolean(cfg?.available_providers?.length);
  const latest = useLatest({ toast: useToast(), t, cancel });

  useEffect(() => {
    if (canAdd) return;
    latest.current.toast(latest.current.t(texts.noProviders), { error: true });
    latest.current.cancel();
  }, [canAdd, latest]);

  return cfg && canAdd && <NewSubscriptionSteps config={cfg} onClose={cancel} onDone={done} />;
}
