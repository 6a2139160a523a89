import type { QueryUsageResponse, UsageBucket } from '@qd/contracts/usage.ts';
import { addDays, dayKey, type UsageWindow } from './usageDays.ts';

/** What was used, and the estimate of what that cost. */
export interface UsageAmount {
  tokens: number;
  /** In millionths of a dollar; null where nothing has a price. */
  cost: number | null;
  /** Requests that have no price, which the cost lacks. */
  uncosted: number;
}

export interface UsageEntry extends UsageAmount {
  key: string;
  provider?: string;
  credential?: string;
  title?: string;
}

export interface UsageDay extends UsageAmount {
  day: Date;
}

/** What one bar of the chart stands for. */
export interface UsageBar extends UsageAmount {
  first: Date;
  last: Date;
}

const NOTHING: UsageAmount = { tokens: 0, cost: 0, uncosted: 0 };

function usageEntry(bucket: UsageBucket): UsageEntry {
  const { key, provider, credential_class, title, cost_usd = Number.NaN } = bucket;
  return {
    key,
    ...(provider && { provider }),
    ...(credential_class && { credential: credential_class }),
    ...(title && { title }),
    tokens: (bucket.input_tokens ?? 0) + (bucket.output_tokens ?? 0),
    cost: Number.isFinite(cost_usd) ? Math.round(cost_usd * 1_000_000) : null,
    uncosted: bucket.uncosted_requests ?? 0,
  };
}

/** Tells the entries of one list apart. */
export function entryId({ key, credential = '', provider = '' }: UsageEntry): string {
  return JSON.stringify([key, credential, provider]);
}

/** One entry for each thing that was used, the most used first. */
export function mergeUsageEntries(answers: readonly QueryUsageResponse[]): UsageEntry[] {
  const merged = new Map<string, UsageEntry>();
  for (const entry of answers.flatMap(({ buckets = [] }) => buckets.map(usageEntry))) {
    const id = entryId(entry);
    const known = merged.get(id);
    merged.set(id, known ? { ...known, ...sumOf([known, entry]) } : entry);
  }
  return [...merged.values()].toSorted((a, b) => b.tokens - a.tokens);
}

/** Every day of the window, also those without use. */
export function dailyUsage(
  answers: readonly QueryUsageResponse[],
  { start, end }: UsageWindow,
): UsageDay[] {
  const used = new Map(mergeUsageEntries(answers).map((entry) => [entry.key, entry]));
  const days: UsageDay[] = [];
  for (let day = start; day < end; day = addDays(day, 1)) {
    const { tokens, cost, uncosted } = used.get(dayKey(day)) ?? NOTHING;
    days.push({ day, tokens, cost, uncosted });
  }
  return days;
}

/** Without the time before the first use. */
export function usedWindow(
  answers: readonly QueryUsageResponse[],
  { start, end }: UsageWindow,
): UsageWindow {
  const times = answers.map(({ first_at = '' }) => Date.parse(first_at)).filter(Number.isFinite);
  const first = addDays(new Date(Math.min(...times)), 0);
  return { start: first > start ? first : start, end };
}

/** Days without use don't take part: they cost nothing, whatever the others are known to cost. */
export function totalUsage(days: readonly UsageAmount[]): UsageAmount {
  const used = days.filter(({ tokens }) => tokens > 0);
  const uncosted = sum(days.map((day) => day.uncosted));
  return { ...(used.length === 0 ? NOTHING : sumOf(used)), uncosted };
}

export function usageBars(days: readonly UsageDay[], barDays: number): UsageBar[] {
  const bars: UsageBar[] = [];
  for (let at = 0; at < days.length; at += barDays) {
    const group = days.slice(at, at + barDays);
    bars.push({ first: group[0]!.day, last: group.at(-1)!.day, ...totalUsage(group) });
  }
  return bars;
}

/** The most expensive first, and what has no price last. */
export function byCost<Amount extends UsageAmount>(entries: readonly Amount[]): Amount[] {
  return entries.toSorted((a, b) => (b.cost ?? -1) - (a.cost ?? -1));
}

function sumOf(amounts: readonly UsageAmount[]): UsageAmount {
  const costs = amounts.flatMap(({ cost }) => (cost === null ? [] : [cost]));
  return {
    tokens: sum(amounts.map(({ tokens }) => tokens)),
    cost: costs.length > 0 ? sum(costs) : null,
    uncosted: sum(amounts.map(({ uncosted }) => uncosted)),
  };
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
