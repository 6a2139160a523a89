/*
 * Opens the sheet for adding or changing a model provider's key against a settings environment
 * that answers from fixed data. Both the sheet's requests and its saves go through one `call`,
 * which waits half a second and then picks an answer by operation name. What was typed into the
 * sheet decides whether the list of models is short, long or refused.
 */
import type { ByokConfig, Model } from '@qd/contracts/models.ts';
import type {
  ListByokVendorModelsRequest,
  ListByokVendorModelsResponse,
} from '@qd/contracts/modelSources.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { ByokSheet } from '#models/model-sources/key-sheet/index.ts';

const texts = {
  add: { zh: '添加 Key', en: 'Add a key' },
  edit: { zh: '编辑 Key', en: 'Change a key' },
} satisfies Record<string, TextPair>;

const MODELS: Model[] = [
  ['gpt-6.1-sol', 'GPT-6.1 Sol'],
  ['gpt-6-astra', 'GPT-6 Astra'],
  ['gpt-6-luna', 'GPT-6 Luna'],
  ['gpt-6-sol', 'GPT-6 Sol'],
  ['gpt-6.1-luna', 'GPT-6.1 Luna'],
  ['gpt-6-codex', 'GPT-6 Codex'],
  ['gpt-5.5', 'GPT-5.5'],
  ['gpt-5.5-mini', 'GPT-5.5 Mini'],
].map(([name = '', display_name]) => ({ name, display_name, vendor: 'openai' }));

const KEY: ByokConfig = {
  ...{ byok_id: 'k1', label: 'Work', masked_key: 'sk-…9f3a', base_url: 'https://gw.example/v1' },
  models: ['gpt-6-sol', 'gpt-5.5'],
};

/** A provider refuses keys with "bad" in them. An address with "gateway" has a long list. */
function listModels(request: ListByokVendorModelsRequest): ListByokVendorModelsResponse {
  // Checked before the address, so a bad key is refused for a gateway too. A request without a key
  // passes.
  if (request.api_key?.includes('bad')) throw new Error('The API key isn’t valid.');
  const names = MODELS.map(({ name }) => name);
  if (!request.base_url.includes('gateway')) return { models: names };
  // The 8 is the length of MODELS; a shorter list would put "undefined" into names. With n = 9 the
  // remainder is 1, which gives `openai/gpt-6-astra-9`.
  return { models: Array.from({ length: 1200 }, (_, n) => `openai/${names[n % 8]}-${n}`) };
}

const env = {
  async call(operation: string, body: ListByokVendorModelsRequest) {
    await new Promise((resolve) => setTimeout(resolve, 500));
    if (operation === 'catalog.ListModels') return { items: MODELS };
    // Any other operation, saving included, is answered with KEY, whatever was sent. An error
    // thrown by listModels rejects the call, since this function is async.
    return operation === 'account.ListByokVendorModels' ? listModels(body) : KEY;
  },
} as unknown as SettingsEnv;

/** The sheet of an own key. */
export default function KeySheet() {
  const t = useT();
  // Undefined means closed. The sheet is unmounted on closing, so it starts afresh the next time.
  const [sheet, setSheet] = useState<'add' | 'edit'>();
  const close = () => setSheet(undefined);
  return (
    <SettingsEnvProvider value={env}>
      <Button onClick={() => setSheet('add')}>{t(texts.add)}</Button>
      <Button onClick={() => setSheet('edit')}>{t(texts.edit)}</Button>
      {sheet && (
        <ByokSheet editing={sheet === 'edit' ? KEY : undefined} onClose={close} onSaved={close} />
      )}
    </SettingsEnvProvider>
  );
}
