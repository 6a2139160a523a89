import type { CredentialSource, Model } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { ApiFormat } from '../providers/index.ts';
import { sortModels } from './modelOrder.ts';

// What a new source does background work with until the user chooses.

const SUBSCRIPTION_ASSISTANT_DEFAULTS: Readonly<Record<string, string>> = {
  chatgpt: 'gpt-6.1-luna',
  claude: 'claude-haiku-5-5',
  grok: 'grok-4-1-fast-non-reasoning',
};

const VENDOR_ASSISTANT_DEFAULTS: Readonly<Record<string, string>> = {
  anthropic: 'claude-haiku-5-5',
  openai: 'gpt-6.1-luna',
  grok: 'grok-4-1-fast-non-reasoning',
  xai: 'grok-4-1-fast-non-reasoning',
  google: 'gemini-3.5-flash-lite',
  deepseek: 'deepseek-v4.1-flash',
  qwen: 'qwen3.8-flash',
  'z-ai': 'glm-5.3-flash',
  minimax: 'minimax-m3',
  bytedance: 'doubao-seed-2-0-mini-260428',
  'moonshot-ai': 'kimi-k2.7-code-highspeed',
};

/** On gateways. The one that speaks the endpoint's own format goes first. */
const GATEWAY_ASSISTANT_DEFAULTS: Readonly<Record<ApiFormat, readonly string[]>> = {
  anthropic: ['anthropic/claude-haiku-5-5', 'openai/gpt-6.1-luna'],
  openai: ['openai/gpt-6.1-luna', 'anthropic/claude-haiku-5-5'],
};

const OFFERED_MODELS = 4;

export function defaultAssistantModel(
  provider: string,
  models: readonly Model[],
): string | undefined {
  const usual = lookUp(SUBSCRIPTION_ASSISTANT_DEFAULTS, provider);
  return firstListed([usual], models) ?? sortModels(models, 'user_subscription')[0]?.name;
}

export interface NewKey {
  models: readonly Model[];
  format: ApiFormat;
  vendor?: string;
}

export function defaultKeyAssistantModel({ models, format, vendor }: NewKey): string | undefined {
  const isGateway = models.some(({ name }) => name.includes('/'));
  const maker = vendor ?? models.find((model) => model.vendor)?.vendor;
  const usual = isGateway
    ? GATEWAY_ASSISTANT_DEFAULTS[format]
    : [lookUp(VENDOR_ASSISTANT_DEFAULTS, maker)];
  return firstListed(usual, models) ?? sortModels(models, 'user_api_key')[0]?.name;
}

function firstListed(
  names: readonly (string | undefined)[],
  models: readonly Model[],
): string | undefined {
  return names.find((name) => models.some((model) => model.name === name));
}

export interface AssistantOptions {
  defaultModel: string | undefined;
  /** What the user chose for the source. */
  chosen: readonly string[];
  /** All that the source has. */
  listed: readonly Model[];
  source?: CredentialSource;
  recordOf: (name: string) => Model;
}

/** A short menu: the default, the user's own models and those that suit best. */
export function assistantOptions({
  defaultModel,
  chosen,
  listed,
  source = 'user_api_key',
  recordOf,
}: AssistantOptions): Model[] {
  const best = sortModels(listed, source).slice(0, OFFERED_MODELS);
  const names = new Set([
    ...(defaultModel ? [defaultModel] : []),
    ...chosen,
    ...best.map(({ name }) => name),
  ]);
  return Array.from(names, recordOf);
}
