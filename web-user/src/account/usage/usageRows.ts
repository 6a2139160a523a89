import { BRAND } from '@qd/brand/brand.ts';
import type { Translate } from '#kit/text/useT.ts';
import { providerName } from '#models/model-choice/index.ts';
import { dayKey } from './usageDays.ts';
import { entryId, type UsageAmount, type UsageDay, type UsageEntry } from './usageEntries.ts';
import type { UsageFormat, UsageMetric } from './usageFormat.ts';
import type { UsageRow } from './UsageTable.tsx';
import { usageTexts as texts } from './usageTexts.ts';

export interface RowWords {
  t: Translate;
  format: UsageFormat;
  metric: UsageMetric;
}

export function sourceRow(entry: UsageEntry, words: RowWords): UsageRow {
  const { key, provider } = entry;
  const isSubscription = key === 'subscription';
  return {
    id: entryId(entry),
    name: usageSourceLabel(key, provider, words.t),
    ...valueOf(entry, isSubscription, words),
  };
}

/** `isRepeated`: the model was used on several accounts, each with a row of its own. */
export function modelRow(entry: UsageEntry, isRepeated: boolean, words: RowWords): UsageRow {
  const { key, credential = '', provider } = entry;
  const isSubscription = credential === 'subscription';
  const account = credential === 'platform' ? BRAND.name : accountName(credential, words.t);
  const qualifier = isSubscription
    ? usageSourceLabel(credential, provider, words.t)
    : isRepeated && account;
  return {
    id: entryId(entry),
    name: [key, qualifier].filter(Boolean).join(' · '),
    ...valueOf(entry, isSubscription, words),
  };
}

export function chatRow(entry: UsageEntry, words: RowWords): UsageRow {
  const { key: id, title } = entry;
  const name = id ? title || id : words.t(texts.systemAssistant);
  return {
    id: entryId(entry),
    name,
    ...(id && title && { tip: words.t(texts.chatId, { name, id }) }),
    ...valueOf(entry, false, words),
  };
}

export function dayRow(entry: UsageDay, words: RowWords): UsageRow {
  return {
    id: dayKey(entry.day),
    name: words.format.day(entry.day),
    ...valueOf(entry, false, words),
  };
}

function usageSourceLabel(source: string, provider: string | undefined, t: Translate): string {
  switch (source) {
    case 'platform':
      return t(texts.platform);
    case 'subscription':
      return provider ? providerName(provider) : t(texts.personalSub);
    default:
      return accountName(source, t) || source;
  }
}

function accountName(credential: string, t: Translate): string {
  return credential === 'byok' ? t(texts.byok) : '';
}

/** A subscription costs the same however much it is used. */
function valueOf(
  amount: UsageAmount,
  isSubscription: boolean,
  { t, format, metric }: RowWords,
): Pick<UsageRow, 'value' | 'valueTip'> {
  if (metric === 'tokens') return { value: format.tokens(amount.tokens) };
  if (isSubscription) return { value: t(texts.planLimits) };
  const value = format.costText(amount);
  if (amount.cost === null) return { value, valueTip: t(texts.costMissing) };
  return amount.uncosted > 0 ? { value, valueTip: t(texts.costPartial) } : { value };
}
