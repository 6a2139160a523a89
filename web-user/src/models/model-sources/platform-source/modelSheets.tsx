/*
 * Connects the shared model sheet to two sources, each with its own catalog and its own call for
 * saving. The plan's sheet builds its catalog from the models of the key, without a request, while
 * the balance's sheet asks the service. In both, the parent hears of a save only after the call
 * has succeeded, and an error that is thrown on reaches the sheet, which shows it and stays open.
 */
import type { ByokConfig, Model, ModelConfig } from '@qd/contracts/models.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { BRAND } from '@qd/brand/brand.ts';
import { isPlatformSourceDisabled } from '../assistant-model/index.ts';
import { keyModels, managedKeyLabel } from '../providers/index.ts';
import { PlatformSheet, type ModelsChange } from './PlatformSheet.tsx';
import { platformTexts as texts } from './platformTexts.ts';

export interface PlusModelsSheetProps {
  /** The plan's own key. */
  managedKey: ByokConfig;
  onClose: () => void;
  onSaved: (isReset: boolean) => void;
}

/** Which models of the plan the pickers offer. */
export function PlusModelsSheet({ managedKey, onClose, onSaved }: PlusModelsSheetProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  const models = keyModels(managedKey);

  // A reset is told from a list of models by which field the change has, as the union allows just
  // one of the two shapes.
  async function save(change: ModelsChange): Promise<void> {
    await call('account.UpdateByok', { byok_id: managedKey.byok_id ?? '', ...change });
    onSaved('reset_models' in change);
  }

  return (
    <PlatformSheet
      name={managedKeyLabel(managedKey)}
      desc={t(texts.plusDesc)}
      offered={models}
      loadCatalog={async () => models.map((name) => ({ name }))}
      resetLabel={managedKey.models_customized ? t(texts.resetPlus) : undefined}
      notice={managedKey.models_fallback ? t(texts.planChanged) : undefined}
      onClose={onClose}
      onSave={save}
    />
  );
}

export interface BalanceModelsSheetProps {
  config: ModelConfig;
  onClose: () => void;
  onSaved: (config: ModelConfig, isReset: boolean) => void;
  /** The account can no longer run models on its balance. */
  onSourceDisabled: () => void;
}

/** Which of the models that are paid with the balance the pickers offer. */
export function BalanceModelsSheet(props: BalanceModelsSheetProps) {
  const { config, onClose, onSaved, onSourceDisabled } = props;
  const t = useT();
  const { call } = useSettingsEnv();
  const { models = [], models_customized } = config.platform ?? {};

  // The answer is filtered again here: a model is kept only if it is available and lists this
  // credential source, so one with no sources at all is left out.
  async function loadCatalog(): Promise<Model[]> {
    const { items = [] } = await call('catalog.ListModels', {
      credential_source: 'gateway_issued',
    });
    return items.filter(
      ({ status, credential_sources }) =>
        status === 'available' && credential_sources?.includes('gateway_issued'),
    );
  }

  // A disabled source isn't shown as a failure, because trying again in this sheet wouldn't help;
  // the parent is told instead. Any other error is thrown on so that the sheet can show it.
  async function save(change: ModelsChange): Promise<void> {
    try {
      const saved = await call('account.UpdatePlatformModels', change);
      onSaved(saved, 'reset_models' in change);
    } catch (error) {
      if (!isPlatformSourceDisabled(error)) throw error;
      onSourceDisabled();
    }
  }

  return (
    <PlatformSheet
      name={BRAND.name}
      desc={t(texts.balanceDesc)}
      offered={models}
      loadCatalog={loadCatalog}
      resetLabel={models_customized ? t(texts.resetBalance) : undefined}
      onClose={onClose}
      onSave={save}
    />
  );
}
