import type {
  ByokConfig,
  CredentialSource,
  Model,
  ModelConfig,
  SubscriptionAccount,
} from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair, TextTemplate } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { ModelChoiceSection, ModelChoiceSections, SourcePick } from './choice.ts';

// How model sources, accounts, keys and vendors are called, wherever that is.

export const vendorTexts: Readonly<Record<string, TextPair>> = withBrand({
  anthropic: sameInBoth('Anthropic'),
  openai: sameInBoth('OpenAI'),
  google: sameInBoth('Google'),
  deepseek: sameInBoth('DeepSeek'),
  moonshot: sameInBoth('Moonshot'),
  qwen: sameInBoth('Qwen'),
  zhipu: { zh: '智谱', en: 'Zhipu' },
  xai: sameInBoth('xAI'),
  meta: sameInBoth('Meta'),
  mistral: sameInBoth('Mistral'),
  minimax: sameInBoth('MiniMax'),
  tolvenar: sameInBoth('{brand}'),
  other: { zh: '其他', en: 'Other' },
});

/** In the order in which their accounts are listed. */
export const SUBSCRIPTION_PROVIDER_NAMES: Readonly<Record<string, string>> = {
  chatgpt: 'ChatGPT',
  claude: 'Claude',
  opencode: 'OpenCode',
  copilot: 'GitHub Copilot',
  glm: 'GLM',
};

const texts = {
  ownSubscriptions: { zh: '自带订阅', en: 'Your subscriptions' },
  ownSubscription: { zh: '自带订阅 · {name}', en: 'Your subscriptions · {name}' },
  subscription: { zh: '订阅', en: 'Subscription' },
  subscriptionOf: { zh: '{name} 订阅', en: '{name} subscription' },
  noModels: { zh: '未设置', en: 'Not set' },
  severalModels: {
    zh: '{first} 等 {count} 个',
    en: ({ first, count }) => `${first} and ${Number(count) - 1} more`,
  },
} satisfies Record<string, TextTemplate>;

export const defaultModelText: TextPair = { zh: '默认模型', en: 'Default model' };
/** For a model whose name nobody could tell yet. */
export const chosenModelText: TextPair = { zh: '所选模型', en: 'Chosen model' };

export function sameInBoth(name: string): TextPair {
  return { zh: name, en: name };
}

/** The id itself for a vendor that this version doesn't know. */
export function vendorLabel(vendor: string): TextPair {
  return lookUp(vendorTexts, vendor) ?? sameInBoth(vendor);
}

export function providerName(provider: string): string {
  return lookUp(SUBSCRIPTION_PROVIDER_NAMES, provider) ?? provider;
}

/** Older records lack the beginning of the id. */
export function subscriptionAccountId(id: string): string {
  return id.startsWith('sa_') ? id : `sa_${id}`;
}

/** The source of new sessions, in the words of the model choices. */
export function credentialSourceOf(config: ModelConfig | undefined): CredentialSource {
  switch (config?.active_source) {
    case 'byok':
      return 'user_api_key';
    case 'subscription':
      return 'user_subscription';
    default:
      return 'gateway_issued';
  }
}

/** The keys that belong to the paid plan. */
export function managedByokIds({ byoks = [] }: ModelConfig): string[] {
  return byoks.flatMap(({ byok_id, managed_by }) =>
    managed_by === 'system' && byok_id ? [byok_id] : [],
  );
}

/** A pick as sections name it: the plain catalog has no source of its own. */
export type NamedPick = Omit<SourcePick, 'source'> & { source: ModelChoiceSection['source'] };

export function isPlatformSource(source: NamedPick['source']): boolean {
  return source === 'gateway_issued' || source === 'catalog';
}

/** It is paid by the plan. */
export function isPlusPick(
  { source, ref }: NamedPick,
  managedIds: readonly string[] = [],
): boolean {
  if (isPlatformSource(source)) return true;
  return source === 'user_api_key' && ref !== undefined && managedIds.includes(ref);
}

export function isOwnKeyPick({ source, ref }: NamedPick, config: ModelConfig | undefined): boolean {
  if (!config || source !== 'user_api_key' || !ref) return false;
  return !managedByokIds(config).includes(ref);
}

export interface SourceLabelOptions {
  source: string | undefined;
  provider?: string;
  /** The user's name for the subscription. */
  accountName?: string;
}

/** A source among others, as a heading. */
export function credentialSourceLabel(
  { source, provider, accountName }: SourceLabelOptions,
  t: Translate,
): string {
  if (source === 'user_api_key') return 'BYOK';
  if (source !== 'user_subscription') return 'Plus';
  const name = accountName || (provider && providerName(provider));
  return name ? t(texts.ownSubscription, { name }) : t(texts.ownSubscriptions);
}

export function pickSourceLabel(
  pick: NamedPick,
  { managedIds, accountName }: { managedIds?: readonly string[]; accountName?: string },
  t: Translate,
): string {
  return isPlusPick(pick, managedIds) ? 'Plus' : credentialSourceLabel({ ...pick, accountName }, t);
}

/** A source by itself, within a sentence. */
export function sourceDisplayName(
  { source, provider, accountName }: SourceLabelOptions,
  t: Translate,
): string {
  if (source === 'user_api_key') return 'BYOK';
  if (source !== 'user_subscription') return 'Plus';
  if (accountName) return accountName;
  return provider
    ? t(texts.subscriptionOf, { name: providerName(provider) })
    : t(texts.subscription);
}

export function subscriptionName({
  name,
  provider,
}: Pick<SubscriptionAccount, 'name' | 'provider'>): string {
  return name || providerName(provider);
}

/** What the user calls one of their sources, as the configuration tells it. */
export function configuredSourceName(
  { src: source, gid: ref = '' }: { src?: string; gid?: string },
  config: ModelConfig = {},
  t: Translate,
): string {
  if (source === 'user_subscription') {
    const account = config.subscriptions?.find(
      ({ account_id }) => account_id === subscriptionAccountId(ref),
    );
    return account ? subscriptionName(account) : t(texts.subscription);
  }
  if (source !== 'user_api_key' || managedByokIds(config).includes(ref)) return 'Plus';
  return config.byoks?.find(({ byok_id }) => byok_id === ref)?.label || 'BYOK';
}

/** The user's name for a subscription account, as the choices tell it. */
export function subscriptionSectionLabel(
  { sections }: ModelChoiceSections,
  accountId: string | undefined,
): string | undefined {
  if (!accountId) return undefined;
  const id = subscriptionAccountId(accountId);
  return sections.find(
    ({ source, ref }) => source === 'user_subscription' && ref && subscriptionAccountId(ref) === id,
  )?.label;
}

export function byokModelsLabel({ models = [], model }: ByokConfig, t: Translate): string {
  const names = models.length > 0 ? models : model ? [model] : [];
  const [first] = names;
  if (first === undefined) return t(texts.noModels);
  return names.length === 1 ? first : t(texts.severalModels, { first, count: names.length });
}

export function modelDisplayName(name: string, models: readonly Model[] = []): string {
  return models.find((model) => model.name === name)?.display_name || name;
}
