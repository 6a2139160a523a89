/*
 * Chooses which of a key's models to put forward, and in what order. The service's picks are tried
 * first; if the key lists none of them, built-in tables take over, selected by the form of the
 * listed names, then by provider, then by address. Either way the candidates are cut down to what
 * the key lists, so an outdated table entry is merely skipped and the result may be empty.
 */
import type { RecommendedModel } from '@qd/contracts/modelSources.ts';
import { lookUp } from '@qd/core/lookUp.ts';

/** In order of preference, by vendor. */
const RECOMMENDED_MODELS: Readonly<Record<string, readonly string[]>> = {
  anthropic: ['claude-opus-5-5', 'claude-fable-5-1', 'claude-sonnet-5', 'claude-opus-5'],
  openai: ['gpt-6.1-sol', 'gpt-6-astra', 'gpt-6-luna', 'gpt-6-sol'],
  google: ['gemini-3.8-flash', 'gemini-3.7-flash', 'gemini-3.5-flash-lite'],
  deepseek: ['deepseek-v4-pro-0813', 'deepseek-v4.1-flash', 'deepseek-v4-pro'],
  qwen: ['qwen3.8-max', 'qwen3.8-flash', 'qwen3.8-2.4t-a95b'],
  'z-ai': ['glm-5.3', 'coding-glm-5.3', 'glm-5.3-flash'],
  'moonshot-ai': ['kimi-k3', 'coding-kimi-k3', 'kimi-k2.7-code'],
  minimax: ['minimax-m3', 'coding-minimax-m3'],
  grok: ['grok-4.7', 'grok-4.6', 'grok-build-0.1'],
  bytedance: ['doubao-seed-2-0-pro', 'doubao-seed-2-0-code-preview', 'doubao-seed-2-0-lite-260428'],
  mistral: ['mistral-large-3'],
};

/** Gateways put the vendor before the model. */
const GATEWAY_MODELS: readonly string[] = [
  'anthropic/claude-opus-5-5',
  'openai/gpt-6.1-sol',
  'google/gemini-3.8-flash',
  'deepseek/deepseek-v4-pro-0813',
  'moonshot-ai/kimi-k3',
];

/**
 * Each value has to be a key of `RECOMMENDED_MODELS`. One that is not would give an empty list
 * instead of the models of all vendors.
 */
const PROVIDER_RECOMMEND_KEYS: Readonly<Record<string, string>> = {
  openai: 'openai',
  anthropic: 'anthropic',
  gemini: 'google',
  deepseek: 'deepseek',
  xai: 'grok',
  mistral: 'mistral',
  moonshot: 'moonshot-ai',
  zhipu: 'z-ai',
  qwen: 'qwen',
  minimax: 'minimax',
  doubao: 'bytedance',
};

/** Tells whose models an endpoint of the user's own has. The first fragment found counts. */
const BASE_URL_RECOMMEND_RULES: readonly (readonly [fragment: string, key: string])[] = [
  ['anthropic.com', 'anthropic'],
  ['openai.com', 'openai'],
  ['deepseek.com', 'deepseek'],
  ['moonshot', 'moonshot-ai'],
  ['dashscope', 'qwen'],
  ['aliyuncs', 'qwen'],
  ['bigmodel', 'z-ai'],
  ['googleapis', 'google'],
  ['x.ai', 'grok'],
  ['minimax', 'minimax'],
  ['mistral.ai', 'mistral'],
  ['volces', 'bytedance'],
];

export interface RecommendedModelsInput {
  /** What the key can run. Nothing else is ever recommended. */
  listed: readonly string[];
  provider: string | undefined;
  baseUrl: string;
  /** The service's own picks, which go first. */
  recommended: readonly RecommendedModel[];
}

/** The models of a key that most users want, the best first. */
export function recommendedModels(input: RecommendedModelsInput): string[] {
  const listed = new Set(input.listed);
  // Keeps the order of the candidates, not that of `listed`, and drops duplicates, since a Set
  // remembers first insertion.
  const picksOf = (models: readonly string[]) => [
    ...new Set(models.filter((model) => listed.has(model))),
  ];
  // A pick without a rank counts as 0 and so goes before rank 1. Equal ranks keep the service's
  // order, and `toSorted` leaves the caller's array as it was.
  const ranked = input.recommended.toSorted(
    (a, b) => (a.recommended_rank ?? 0) - (b.recommended_rank ?? 0),
  );
  const served = picksOf(ranked.map(({ model }) => model));
  return served.length > 0 ? served : picksOf(usualModels(input));
}

/**
 * Returns candidates only; `recommendedModels` still filters them by what the key lists.
 */
function usualModels({ listed, provider, baseUrl }: RecommendedModelsInput): readonly string[] {
  // One name with a slash is enough to treat the key as a gateway's, even if the provider is
  // known. Bare names are then not recommended.
  if (listed.some((model) => model.includes('/'))) return GATEWAY_MODELS;
  const address = baseUrl.toLowerCase();
  const key =
    lookUp(PROVIDER_RECOMMEND_KEYS, provider) ??
    BASE_URL_RECOMMEND_RULES.find(([fragment]) => address.includes(fragment))?.[1];
  return key ? (RECOMMENDED_MODELS[key] ?? []) : Object.values(RECOMMENDED_MODELS).flat();
}
