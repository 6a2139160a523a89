/*
 * Draws the row for the account's balance from two sources: the config handed in by the parent,
 * which gives the models, and a balance that the row loads itself. The load's error has two
 * meanings. One that marks the source as disabled hides the balance text and tells the parent
 * through onChanged, while any other becomes a "balance unavailable" text inside the row.
 */
import { BRAND } from '@qd/brand/brand.ts';
import type { Balance, ModelConfig } from '@qd/contracts/models.ts';
import { useEffect } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { disabledClickProps, formatUsd, IconButton, useLatest } from '#kit/ui/index.ts';
import {
  AssistantModel,
  isPlatformSourceDisabled,
  type AssistantChanged,
} from '../assistant-model/index.ts';
import { ModelCount } from '../ModelCount.tsx';
import { modelsTexts } from '../modelsTexts.ts';
import { ProviderGlyph } from '../providers/index.ts';
import { SourceRow } from '../SourceRow.tsx';
import { platformTexts as texts } from './platformTexts.ts';

export interface BalanceRowProps {
  config: ModelConfig;
  onEdit: () => void;
  onChanged: AssistantChanged;
}

/** The account's balance as a source of models. */
export function BalanceRow({ config: { platform }, onEdit, onChanged }: BalanceRowProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  const { data, error } = useAsyncData(() => call('account.GetBalance', {}), []);
  const isDisabled = isPlatformSourceDisabled(error);
  // Without platform settings the row still shows the name and balance, but leaves out the model
  // count and assistant model, and the edit button is disabled with its own tip.
  const { models = [], assistant_model: current } = platform ?? {};

  // What is shown here is out of date: the account no longer has this source.
  const latestChanged = useLatest(onChanged);
  // Runs when isDisabled turns true. Reading the callback through the ref keeps onChanged out of
  // the dependencies, so a parent that passes a new function on each render doesn't get told
  // again.
  useEffect(() => {
    if (isDisabled) latestChanged.current();
  }, [isDisabled, latestChanged]);

  return (
    <SourceRow
      icon={<ProviderGlyph id="tolvenar" />}
      name={BRAND.name}
      facts={
        <>
          <small>{t(texts.defaultAccount)}</small>
          {!isDisabled && <small>{balanceText(data, error, t)}</small>}
          {platform && (
            <>
              <ModelCount models={models} />
              <AssistantModel
                target={{ kind: 'platform', models, current }}
                onChanged={onChanged}
              />
            </>
          )}
        </>
      }
    >
      <IconButton
        icon="edit"
        label={t(modelsTexts.editKey, { name: BRAND.name })}
        data-tip={t(platform ? texts.editModels : texts.noModelSettings)}
        {...disabledClickProps(!platform, onEdit)}
      />
    </SourceRow>
  );
}

/**
 * A balance that is there wins over an error. A missing amount is shown as 0, and a stale one
 * keeps its figure with a note added.
 */
function balanceText(balance: Balance | undefined, error: unknown, t: Translate): string {
  if (balance) {
    const usd = formatUsd(balance.balance_usd ?? 0);
    return t(balance.stale ? texts.balanceStale : texts.balance, { usd });
  }
  return t(error === undefined ? texts.balanceLoading : texts.balanceFailed);
}
