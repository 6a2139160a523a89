import type { UsageBucket } from '@qd/contracts/usage.ts';
import type { RateWindow, SubscriptionAccount } from '@qd/contracts/models.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it, vi } from 'vitest';
import type { Services } from '#app/services/services.ts';
import type { Translate } from '#kit/text/useT.ts';
import { loadRateWindows, rateWindowRows } from './rateWindows.ts';
import { barHeight, niceMax } from './UsageChart.tsx';
import { dayKey, localIsoTime, usageSlices, usageWindow, type UsageRange } from './usageDays.ts';
import {
  byCost,
  dailyUsage,
  mergeUsageEntries,
  totalUsage,
  usageBars,
  usedWindow,
} from './usageEntries.ts';
import { createUsageFormat } from './usageFormat.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
const plain = (text: string) => text.replaceAll(/\s/g, ' ');
const used = (key: string, input_tokens: number, cost_usd?: number): UsageBucket => ({
  ...{ key, input_tokens },
  ...(cost_usd !== undefined && { cost_usd }),
});

/** Clocks in Berlin went forward on 29 March 2026, and back on 25 October. */
const inBerlin = () => vi.stubEnv('TZ', 'Europe/Berlin');

describe('the days of a range', () => {
  it.each<[UsageRange, string, string, string, number]>([
    ['7', '2026-03-10T23:59', '2026-03-04T00:00:00+01:00', '2026-03-11T00:00:00+01:00', 7],
    ['7', '2026-03-29T12:00', '2026-03-23T00:00:00+01:00', '2026-03-30T00:00:00+02:00', 7],
    ['14', '2026-10-25T02:30', '2026-10-12T00:00:00+02:00', '2026-10-26T00:00:00+01:00', 14],
    ['all', '2026-03-10T00:00', '2025-03-10T00:00:00+01:00', '2026-03-11T00:00:00+01:00', 366],
  ])('%s at %s begin at %s and end before %s', (range, now, from, to, count) => {
    inBerlin();
    const asked = usageWindow(range, new Date(now));
    expect(usageSlices(asked)).toEqual([asked]);
    expect([asked.start, asked.end].map(localIsoTime)).toEqual([from, to]);
    const keys = dailyUsage([], asked).map(({ day }) => dayKey(day));
    expect([keys.length, new Set(keys).size]).toEqual([count, count]);
  });

  it('begin with the first use where everything is asked for', () => {
    inBerlin();
    const asked = usageWindow('all', new Date('2026-03-10T12:00'));
    const since = (first_at?: string) => dayKey(usedWindow([{ first_at }], asked).start);
    expect([since('2026-01-31T23:30:00Z'), since(), since('2020-01-01T00:00:00Z')]).toEqual([
      '2026-02-01',
      '2025-03-10',
      '2025-03-10',
    ]);
  });

  it('are asked for in parts where the service would refuse them', () => {
    const slices = usageSlices({ start: new Date(2024, 0, 1), end: new Date(2026, 0, 1) });
    expect(slices.map(({ start, end }) => [start, end].map(dayKey))).toEqual([
      ['2024-01-01', '2025-01-01'],
      ['2025-01-01', '2026-01-01'],
    ]);
  });
});

it('never takes an unknown cost for none', () => {
  const asked = { start: new Date(2026, 2, 1), end: new Date(2026, 2, 4) };
  const total = (...buckets: UsageBucket[]) => totalUsage(dailyUsage([{ buckets }], asked)).cost;
  expect(total()).toBe(0);
  expect(total(used('2026-03-02', 5))).toBeNull();
  expect(total(used('2026-03-02', 5), used('2026-03-03', 1, 0.25))).toBe(250_000);
});

it('joins what was used on the same account alone, and sorts it', () => {
  const byok = { credential_class: 'byok' } as const;
  const entries = mergeUsageEntries([
    { buckets: [used('a', 5, 0.1), { ...used('b', 7), ...byok }] },
    {
      buckets: [
        { ...used('a', 1, 3), ...byok },
        { ...used('b', 1, 1), ...byok },
      ],
    },
  ]);
  const listed = entries.map(({ key, tokens, cost }) => [key, tokens, cost]);
  expect(listed).toEqual([
    ['b', 8, 1_000_000],
    ['a', 5, 100_000],
    ['a', 1, 3_000_000],
  ]);
  const unknown = { key: 'c', tokens: 9, cost: null, uncosted: 1 };
  expect(byCost([unknown, ...entries]).map(({ cost }) => cost)).toEqual([
    ...[3_000_000, 1_000_000, 100_000, null],
  ]);
});

it('draws at most a few bars, in steps that can be told apart', () => {
  const daysOf = (range: UsageRange) => dailyUsage([], usageWindow(range, new Date()));
  const quarter = usageBars(daysOf('90'), 7);
  expect([quarter.length, usageBars(daysOf('all'), 30).length]).toEqual([13, 13]);
  expect([0, 1, 7, 12, 1_234].map(niceMax)).toEqual([1, 1, 7, 20, 2_000]);
  expect([0, 1, 12, 20].map((value) => barHeight(value, 20))).toEqual([0, 6, 84, 120 + 24]);
});

it('writes periods and costs in the language', () => {
  const [en, zh] = [createUsageFormat('en'), createUsageFormat('zh')];
  const first = new Date(2026, 11, 28);
  const periods = [first, new Date(2026, 11, 30), new Date(2027, 0, 3)].map((last) => [
    plain(en.period(first, last)),
    zh.period(first, last),
  ]);
  expect(periods).toEqual([
    ['Dec 28, 2026', '2026年12月28日'],
    ['Dec 28 – 30, 2026', '2026年12月28日 – 30日'],
    ['Dec 28, 2026 – Jan 3, 2027', '2026年12月28日 – 2027年1月3日'],
  ]);
  expect(zh.period(new Date(2026, 0, 30), new Date(2026, 1, 5))).toBe('2026年1月30日 – 2月5日');
  const cost = { tokens: 1, cost: 1_234_567_000, uncosted: 0 };
  expect([cost, { ...cost, uncosted: 2 }, { ...cost, cost: null }].map(en.costText)).toEqual([
    ...['$1,234.57', '$1,234.57 partial', '—'],
  ]);
});

describe('the allowances of subscriptions', () => {
  const account: SubscriptionAccount = { account_id: 'sa_1', provider: 'claude', state: 'active' };

  it('are found whether or not the id has its beginning, and by whichever agent tells them', async () => {
    const windows: RateWindow[] = [{ kind: 'five_hour', used_percent: 5 }];
    const capabilities = { subscription_providers: ['claude'] };
    const manifest = { status: 'published', capabilities };
    const asked: unknown[] = [];
    const call = async (operation: string, { harness }: { harness?: string }) => {
      if (operation === 'account.GetModelConfig') {
        return { subscriptions: [account, { ...account, account_id: '2', disconnecting: true }] };
      }
      if (operation === 'catalog.ListManifests') {
        const drafts = { ...manifest, status: 'draft', harness: 'c' };
        return { items: [{ ...manifest, harness: 'a' }, { ...manifest, harness: 'b' }, drafts] };
      }
      asked.push(harness);
      if (harness === 'a') throw new Error('down');
      const group = { source: 'user_subscription', rate_windows: windows };
      return {
        groups: [
          { ...group, source_ref: '1' },
          { ...group, source_ref: '2' },
        ],
      };
    };
    expect(await loadRateWindows(call as Services['call'])).toEqual([{ account, windows }]);
    expect(asked).toEqual(['a', 'b']);
  });

  it('show while they last, the shortest first', () => {
    const now = new Date(2026, 11, 30, 12).getTime();
    const at = (day: number, hour: number) => new Date(2026, 11, day, hour, 5).toISOString();
    const windows: RateWindow[] = [
      { kind: 'seven_day_opus' },
      { kind: 'seven_day', used_percent: 0, resets_at: at(31, 9) },
      { kind: 'monthly', used_percent: 1 },
      { kind: 'five_hour', status: 'rejected', resets_at: at(30, 16) },
      { kind: 'seven_day_sonnet', used_percent: 1, resets_at: at(30, 11) },
    ];
    const rows = rateWindowRows([{ account, windows }], now, t);
    expect(rows.map(({ name, value }) => `${name}: ${value}`)).toEqual([
      'Claude · 5-hour · resets 16:05: Used up',
      'Claude · 7-day · resets 12/31 09:05: 0%',
      'Claude · 7-day Opus: —',
    ]);
  });
});
