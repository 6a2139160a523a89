import type { ByokConfig } from '@qd/contracts/models.ts';
import type {
  ListByokVendorModelsRequest,
  PutByokRequest,
  UpdateByokRequest,
} from '@qd/contracts/modelSources.ts';
import { sameElements } from '@qd/core/deepEqual.ts';
import { isValidCustomBaseUrl, keyModels, vendorOfProvider } from '../providers/index.ts';

// What the sheet of a key sends. The key itself is handed in at that moment and kept nowhere.

export const KEY_LABEL_MAX = 64;

/** What the sheet holds, the key itself aside. */
export interface KeyDraft {
  /** Of a row in the table of providers, or `custom`. */
  provider: string | undefined;
  baseUrl: string;
  label: string;
  models: readonly string[];
  /** The one shown for background work. */
  assistantModel: string | undefined;
}

export function addRequest(draft: KeyDraft, apiKey: string): PutByokRequest {
  const { models, assistantModel } = draft;
  const label = draft.label.trim();
  const vendor = vendorOfProvider(draft.provider);
  return {
    api_key: apiKey,
    base_url: draft.baseUrl.trim(),
    models: [...models],
    ...(models[0] && { model: models[0] }),
    ...(label && { label }),
    ...(vendor && { vendor }),
    ...(assistantModel && { assistant_model: assistantModel }),
  };
}

/** Only what differs from the stored key. `pickedAssistant` is the user's own choice, if any. */
export function changedFields(
  key: ByokConfig,
  draft: KeyDraft,
  pickedAssistant: string | undefined,
): Omit<UpdateByokRequest, 'byok_id'> {
  const { models } = draft;
  const baseUrl = draft.baseUrl.trim();
  const label = draft.label.trim();
  return {
    ...(baseUrl !== (key.base_url ?? '') && { base_url: baseUrl }),
    ...(!sameElements(models, keyModels(key)) && { models: [...models], model: models[0] ?? '' }),
    ...(label !== (key.label ?? '') && { label }),
    ...(pickedAssistant &&
      pickedAssistant !== key.assistant_model && { assistant_model: pickedAssistant }),
  };
}

/** Complete, as far as can be told here. Braces in the address are left to the service. */
export function isComplete({ provider, baseUrl, label, models }: KeyDraft): boolean {
  return (
    provider !== undefined &&
    /^https:\/\/\S+$/.test(baseUrl.trim()) &&
    Array.from(label.trim()).length <= KEY_LABEL_MAX &&
    models.length > 0
  );
}

/**
 * Asks what a key can run: the typed one, or the stored one at its own address. Undefined while
 * there is nothing to ask with.
 */
export function listRequest(
  baseUrl: string,
  typedKey: string,
  stored: ByokConfig | undefined,
): ListByokVendorModelsRequest | undefined {
  if (!isValidCustomBaseUrl(baseUrl)) return undefined;
  const base_url = baseUrl.trim();
  if (typedKey) return { base_url, api_key: typedKey };
  if (!stored?.byok_id || !isSameAddress(baseUrl, stored.base_url ?? '')) return undefined;
  return { base_url, byok_id: stored.byok_id };
}

function isSameAddress(a: string, b: string): boolean {
  const plain = (address: string) => address.trim().replace(/\/+$/, '').toLowerCase();
  return plain(a) === plain(b);
}
