import type { ModelChoiceGroup, RateWindow, SubscriptionAccount } from '@qd/contracts/models.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Services } from '#app/services/services.ts';
import type { Translate } from '#kit/text/useT.ts';
import {
  subscriptionAccountId,
  subscriptionName,
  subscriptionProvidersOf,
} from '#models/model-choice/index.ts';
import { twoDigits } from './usageDays.ts';
import { UNKNOWN } from './usageFormat.ts';
import { usageTexts as texts } from './usageTexts.ts';

/** In the order in which they are listed. */
const windowTexts: Readonly<Record<string, TextPair>> = {
  five_hour: texts.win5h,
  seven_day: texts.win7d,
  seven_day_opus: texts.win7dOpus,
  seven_day_sonnet: texts.win7dSonnet,
};

export interface AccountWindows {
  account: SubscriptionAccount;
  windows: readonly RateWindow[];
}

/** How much is used of the subscriptions that the user has connected. Never fails. */
export async function loadRateWindows(call: Services['call']): Promise<AccountWindows[]> {
  try {
    const { subscriptions = [] } = await call('account.GetModelConfig', {});
    const accounts = subscriptions.filter(
      ({ state, disconnecting }) => state === 'active' && !disconnecting,
    );
    if (accounts.length === 0) return [];

    const providers = new Set(accounts.map(({ provider }) => provider));
    const harnesses = await harnessesFor(call, providers);
    const answers = await Promise.all(harnesses.map((harness) => choiceGroups(call, harness)));
    const windows = windowsByAccount(answers.flat());
    return accounts.flatMap((account) => {
      const found = windows.get(subscriptionAccountId(account.account_id));
      return found ? [{ account, windows: found }] : [];
    });
  } catch {
    // The rest of the page is worth showing without them.
    return [];
  }
}

/** The agents that run on subscriptions of these providers. */
async function harnessesFor(
  call: Services['call'],
  providers: ReadonlySet<string>,
): Promise<string[]> {
  const { items = [] } = await call('catalog.ListManifests', {});
  const fitting = items.filter((manifest) =>
    subscriptionProvidersOf(manifest).some((provider) => providers.has(provider)),
  );
  return [...new Set(fitting.map(({ harness }) => harness))];
}

async function choiceGroups(call: Services['call'], harness: string): Promise<ModelChoiceGroup[]> {
  try {
    const { groups } = await call('catalog.ListModelChoices', { harness });
    return groups ?? [];
  } catch {
    // Other agents may tell of the same accounts.
    return [];
  }
}

function windowsByAccount(groups: readonly ModelChoiceGroup[]): Map<string, RateWindow[]> {
  const windows = new Map<string, RateWindow[]>();
  for (const { source, source_ref, rate_windows = [] } of groups) {
    if (source !== 'user_subscription' || !source_ref || rate_windows.length === 0) continue;
    const id = subscriptionAccountId(source_ref);
    if (!windows.has(id)) windows.set(id, rate_windows);
  }
  return windows;
}

/** Those that still run, in their order. */
function visibleRateWindows(windows: readonly RateWindow[], now: number): RateWindow[] {
  const order = Object.keys(windowTexts);
  return windows
    .filter(
      ({ kind, resets_at }) =>
        order.includes(kind) && (!resets_at || !(Date.parse(resets_at) <= now)),
    )
    .toSorted((a, b) => order.indexOf(a.kind) - order.indexOf(b.kind));
}

export interface RateWindowRow {
  id: string;
  name: string;
  value: string;
  isWarning: boolean;
}

export function rateWindowRows(
  accounts: readonly AccountWindows[],
  now: number,
  t: Translate,
): RateWindowRow[] {
  return accounts.flatMap(({ account, windows }) =>
    visibleRateWindows(windows, now).map(({ kind, resets_at, used_percent, status }) => {
      const label = lookUp(windowTexts, kind);
      const reset = resets_at && t(texts.winReset, { time: resetTimeText(resets_at, now) });
      const isUsedUp = status === 'rejected';
      const unmeasured = isUsedUp ? t(texts.winExhausted) : UNKNOWN;
      return {
        id: `${account.account_id}/${kind}`,
        name: [subscriptionName(account), label && t(label), reset].filter(Boolean).join(' · '),
        value: used_percent === undefined ? unmeasured : `${used_percent}%`,
        isWarning: isUsedUp,
      };
    }),
  );
}

/** The day stands only where it isn't today. */
function resetTimeText(at: string, now: number): string {
  const time = new Date(at);
  const clock = `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
  if (time.toDateString() === new Date(now).toDateString()) return clock;
  return `${time.getMonth() + 1}/${time.getDate()} ${clock}`;
}
