import type { ModelConfig } from '@qd/contracts/models.ts';
import type { SystemTaskModel } from '@qd/contracts/modelSources.ts';
import type { TextPair } from '@qd/core/text.ts';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { ModelsSection, SystemTaskModelsSection } from '#models/model-sources/index.ts';

const KEYS: ModelConfig = {
  available_providers: ['chatgpt', 'claude'],
  subkey: {},
  platform: { models: ['gpt-6.1-luna', 'gpt-6.1-sol'], models_customized: true },
  byoks: [
    {
      ...{ byok_id: 'k1', label: 'OpenRouter', masked_key: 'sk-or-…9f3a' },
      ...{ base_url: 'https://openrouter.ai/api/v1', models: ['gpt-6.1-luna'] },
    },
    {
      ...{ byok_id: 'k2', masked_key: 'tea-…k2Qe', base_url: 'https://gw.tea.internal/v1' },
      ...{ base_url_private: true, models: [] },
    },
  ],
};

const PLAN: ModelConfig = {
  ...KEYS,
  auto_source_fallback: true,
  byoks: [
    {
      ...{ byok_id: 'plan', managed_by: 'system', availability: 'included' },
      ...{ models: ['gpt-6.1-luna', 'gpt-6.1-sol'], models_fallback: true },
    },
    ...(KEYS.byoks ?? []),
  ],
};

const STATES: Record<string, { name: TextPair; config?: ModelConfig; locked?: boolean }> = {
  plan: { name: { zh: '有套餐', en: 'With the plan' }, config: PLAN },
  locked: { name: { zh: '套餐已到期', en: 'After the plan' }, config: PLAN, locked: true },
  balance: {
    name: { zh: '用余额，较早的服务', en: 'On the balance, older service' },
    config: KEYS,
  },
  none: {
    name: { zh: '什么都没有', en: 'Nothing yet' },
    config: { tolvenar_source_enabled: false, auto_source_fallback: false },
  },
  failed: { name: { zh: '读取失败', en: 'Can’t be read' } },
};

const TASKS: SystemTaskModel[] = [
  { purpose: 'assistant', model: 'gpt-6.1-luna', effective_source: 'byok', source_ref: 'k1' },
  { purpose: 'session_title', model: 'gpt-6.1-sol', effective_source: 'system_default' },
];

/** A service that keeps what is switched there. */
function createEnv(initial: ModelConfig | undefined): SettingsEnv {
  let config = initial;
  const switched: Record<string, keyof ModelConfig> = {
    'account.SetAutoSourceFallback': 'auto_source_fallback',
    'account.SetManagedFallback': 'fallback_to_managed',
    'account.SetByokFallback': 'byok_fallback_to_platform',
  };
  const answers: Record<string, unknown> = {
    'account.GetBalance': { balance_usd: 12.5, stale: true },
    'assistant.GetAssistantModels': { items: [] },
    'assistant.GetSystemTaskModels': { items: TASKS },
    'catalog.ListModels': { items: [] },
    'catalog.ListManifests': { items: [{ harness: 'codex', status: 'published' }] },
    'catalog.ListModelChoices': {
      fallback_order: [
        { credential_source: 'user_api_key', group: 'byok', label: 'OpenRouter' },
        { credential_source: 'gateway_issued', group: 'platform' },
      ],
    },
    'modelquota.GetManagedQuota': {
      ...{ enabled: true, state: 'limited', limited_window: 'weekly' },
      resets_at: '2026-12-31T08:00:00Z',
    },
  };
  async function call(operation: string, { enabled }: { enabled?: boolean }) {
    await new Promise((resolve) => setTimeout(resolve, 300));
    const field = switched[operation];
    if (field) config = { ...config, [field]: enabled };
    const answer = field || operation === 'account.GetModelConfig' ? config : answers[operation];
    if (!answer) throw new Error('Not today.');
    return answer;
  }
  const me = { user: { user_id: 'u1' } };
  return { call, me, onModelSourcesChanged() {} } as unknown as SettingsEnv;
}

const ENVS = Object.entries(STATES).map(([id, state]) => ({
  ...{ id, ...state },
  env: createEnv(state.config),
}));

/** What pays for the user's models, with a plan, without one, and with nothing at all. */
export default function ModelSources() {
  const t = useT();
  return (
    <ToastProvider>
      {ENVS.map(({ id, name, locked, env }) => (
        <SettingsEnvProvider key={id} value={env}>
          <div>
            <h3>{t(name)}</h3>
            <ModelsSection locked={locked} />
            {id === 'plan' && <SystemTaskModelsSection />}
          </div>
        </SettingsEnvProvider>
      ))}
    </ToastProvider>
  );
}
