import type { ModelConfig } from '@qd/contracts/models.ts';
import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, IconButton, InfoTip, SettingsSection } from '#kit/ui/index.ts';
import { modelsTexts as texts } from './modelsTexts.ts';
import { sourcesOf } from './sourcesOf.ts';
import { SubscriptionsSection, useHarnessOfProvider } from './subscriptions/index.ts';
import type { HeldModelConfig } from './useModelConfig.ts';

export interface SubscriptionSourcesProps {
  config: ModelConfig;
  held: HeldModelConfig;
}

/** The user's subscriptions under their heading, or the way to the first one. */
export function SubscriptionSources({ config, held }: SubscriptionSourcesProps) {
  const t = useT();
  const harnessOf = useHarnessOfProvider();
  const [isPicking, setIsPicking] = useState(false);
  const { subscriptions = [], available_providers: providers = [] } = config;
  const { hasBalance, canAddSubscription } = sourcesOf(config);
  const isEmpty = subscriptions.length === 0;
  const startPicking = () => setIsPicking(true);
  return (
    <>
      <SettingsSection
        title={t(texts.subscriptions)}
        info={
          <InfoTip label={t(texts.aboutSubscriptions)}>
            {t(hasBalance ? texts.subscriptionsInfoBalance : texts.subscriptionsInfo)}
          </InfoTip>
        }
        actions={
          canAddSubscription &&
          !isEmpty && (
            <IconButton
              icon="plus"
              label={t(texts.addSubscription)}
              disabled={providers.length === 0}
              onClick={startPicking}
            />
          )
        }
      />
      <div className="sgroup">
        {isEmpty && (
          <div className="ms-empty">
            <Button
              variant="ghost"
              disabled={!canAddSubscription || providers.length === 0}
              onClick={startPicking}
            >
              {t(texts.addSubscription)}
            </Button>
          </div>
        )}
        <SubscriptionsSection
          cfg={config}
          open={canAddSubscription}
          harnessOf={harnessOf}
          picking={isPicking}
          onPicking={setIsPicking}
          setCfg={held.applyConfig}
          reload={held.reload}
        />
      </div>
    </>
  );
}
