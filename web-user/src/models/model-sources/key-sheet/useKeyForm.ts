import type { ByokConfig } from '@qd/contracts/models.ts';
import { useMemo, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useForm } from '#app/typed/index.ts';
import { findProvider, keyModels, providerByBaseUrl, type ApiFormat } from '../providers/index.ts';
import { addRequest, changedFields, isComplete, type KeyDraft } from './keyRequests.ts';
import { NO_SELECTION, recommendModels, type ModelSelection } from './modelSelection.ts';
import { useKeyAssistant } from './useKeyAssistant.ts';
import { KEY_SHEET_DEBOUNCE_MS, useVendorModels } from './useVendorModels.ts';

/** An endpoint of the user's own, in place of a provider's id. */
export const CUSTOM_PROVIDER = 'custom';

/** All that the user types and chooses. */
interface KeyValues {
  /** The typed key. Of a stored one nobody sees more than its mask. */
  apiKey: string;
  label: string;
  provider: string | undefined;
  baseUrl: string;
  /** An address that is half typed may be somebody else's: the key waits until it is complete. */
  isAddressOpen: boolean;
  format: ApiFormat;
  selection: ModelSelection;
  /** The model for background work, if the user has picked one. */
  assistantModel: string | undefined;
}

const NEW_KEY: KeyValues = {
  apiKey: '',
  label: '',
  provider: undefined,
  baseUrl: '',
  isAddressOpen: false,
  format: 'openai',
  selection: NO_SELECTION,
  assistantModel: undefined,
};

function valuesOf(key: ByokConfig): KeyValues {
  const { base_url: baseUrl = '', label = '', assistant_model: assistantModel } = key;
  const row = providerByBaseUrl(baseUrl);
  const format = baseUrl.includes('anthropic.com') ? 'anthropic' : 'openai';
  return {
    ...NEW_KEY,
    label,
    baseUrl,
    assistantModel,
    provider: row?.id ?? CUSTOM_PROVIDER,
    format: row?.format ?? format,
    selection: {
      ...NO_SELECTION,
      chosen: keyModels(key),
      isTouched: true,
    },
  };
}

/** The sheet of a key, new or stored, without its looks. */
export function useKeyForm(opened: ByokConfig | undefined, onSaved: (key: ByokConfig) => void) {
  const { call } = useSettingsEnv();
  const [stored, setStored] = useState(opened);
  const first = useMemo(() => (stored ? valuesOf(stored) : NEW_KEY), [stored]);
  const form = useForm('key', first, { isEdit: stored !== undefined, secrets: ['apiKey'] });
  const { values, change } = form;
  const [isUnfolded, setIsUnfolded] = useState(false);
  const initialModels = first.selection.chosen;

  /** What a key is best used with, until the user chooses. */
  const [suited, setSuited] = useState<readonly string[]>([]);
  const selection = recommendModels(values.selection, suited);
  const { models, list, pause, clear } = useVendorModels({
    stored,
    first: values.isAddressOpen ? undefined : targetOf(values),
    onListed: setSuited,
  });
  const assistant = useKeyAssistant({
    stored,
    initialModels,
    chosen: selection.chosen,
    listed: models.listed,
    picked: values.assistantModel,
    provider: values.provider,
    format: values.format,
  });

  const apiKey = values.apiKey.trim();
  const draft: KeyDraft = {
    provider: values.provider,
    baseUrl: values.baseUrl,
    label: values.label,
    models: selection.chosen,
    assistantModel: assistant.value,
  };
  const changes = stored && changedFields(stored, draft, values.assistantModel);
  const hasChanges = apiKey !== '' || Object.keys(changes ?? {}).length > 0;

  /** Changes how the key is reached, or the key itself, and asks what it can run then. */
  function reach(fields: Partial<KeyValues>, waitMs?: number): void {
    change(fields);
    list(targetOf({ ...values, ...fields }), waitMs);
  }

  function typeAddress(baseUrl: string): void {
    change({ baseUrl, isAddressOpen: true });
    pause();
  }

  function settleAddress(): void {
    if (values.isAddressOpen) reach({ isAddressOpen: false });
  }

  function pickProvider(provider: string): void {
    const row = findProvider(provider);
    const isOther = provider !== values.provider;
    if (isOther) {
      clear();
      setIsUnfolded(false);
      setSuited([]);
    }
    reach({
      provider,
      ...(isOther && { baseUrl: '', selection: NO_SELECTION, assistantModel: undefined }),
      ...(row && { baseUrl: row.base, format: row.format }),
    });
  }

  async function save(): Promise<void> {
    let saved: ByokConfig | undefined;
    const isDone = await form.save(async () => {
      saved = stored
        ? await call('account.UpdateByok', {
            byok_id: stored.byok_id ?? '',
            ...changes,
            ...(apiKey && { api_key: apiKey }),
          })
        : await form.addOnce((options) =>
            call('account.AddByok', addRequest(draft, apiKey), options),
          );
      if (stored) setStored(saved);
    });
    if (isDone && saved) onSaved(saved);
  }

  return {
    form,
    values,
    change,
    typeKey: (typed: string) => reach({ apiKey: typed }, KEY_SHEET_DEBOUNCE_MS),
    typeAddress,
    settleAddress,
    pickProvider,
    isUnfolded,
    unfold: () => setIsUnfolded(true),
    models,
    retry: () => reach({}),
    selection,
    changeSelection: (next: ModelSelection) => change({ selection: next }),
    initialModels,
    assistant,
    canSave: isComplete(draft) && hasChanges,
    save,
  };
}

const targetOf = ({ provider, baseUrl, apiKey }: KeyValues) => ({
  provider,
  baseUrl,
  apiKey: apiKey.trim(),
});

export type KeyForm = ReturnType<typeof useKeyForm>;
