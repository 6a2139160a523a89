import type { ByokConfig, Model } from '@qd/contracts/models.ts';
import { sameElements } from '@qd/core/deepEqual.ts';
import { useMemo } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { loadAssistantModel } from '../assistant-model/index.ts';
import { cachedModelInfo, modelRecord } from '../modelInfo.ts';
import { assistantOptions, defaultKeyAssistantModel, sortModels } from '../order/index.ts';
import { vendorOfProvider, type ApiFormat } from '../providers/index.ts';

export interface KeyAssistantInput {
  stored: ByokConfig | undefined;
  /** The user's own choice. */
  picked: string | undefined;
  /** What the key had when the sheet opened. */
  initialModels: readonly string[];
  chosen: readonly string[];
  listed: readonly string[];
  provider: string | undefined;
  format: ApiFormat;
}

const NO_INFO: ReadonlyMap<string, Model> = new Map();

/** The model that does background work with a key: the user's choice, else what suits best. */
export function useKeyAssistant({
  stored,
  picked,
  initialModels,
  chosen,
  listed,
  provider,
  format,
}: KeyAssistantInput) {
  const { call } = useSettingsEnv();
  const { data: info = NO_INFO } = useAsyncData(() => cachedModelInfo(call), []);
  const { data: storedView } = useAsyncData(
    async () => stored && loadAssistantModel(call, { kind: 'byok', key: stored }),
    [],
  );
  /** What the service takes when the user chooses nothing. */
  const storedDefault = storedView?.defaultModel;

  // A key can have a thousand models, and every letter of a search draws the sheet again.
  const choices = useMemo(() => {
    const recordOf = (name: string) => modelRecord(info, name);
    const models = listed.map(recordOf);
    const defaultModel = stored
      ? (sameElements(chosen, initialModels) && storedDefault) ||
        sortModels(chosen.map(recordOf), 'user_api_key')[0]?.name
      : defaultKeyAssistantModel({ models, format, vendor: vendorOfProvider(provider) });
    const options = assistantOptions({ defaultModel, chosen, listed: models, recordOf });
    return { defaultModel, options };
  }, [stored, storedDefault, initialModels, info, listed, chosen, format, provider]);

  return { ...choices, value: picked ?? choices.defaultModel };
}
