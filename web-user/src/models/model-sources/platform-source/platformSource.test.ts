/*
 * Checks the quota sentences in both languages, the order of the catalog and the limit on chosen
 * models. All of it runs on plain functions, without rendering a component or calling the service.
 */
import type { ManagedQuota } from '@qd/contracts/modelSources.ts';
import { describe, expect, it } from 'vitest';
import { managedQuotaText } from './managedQuota.ts';
import { PLATFORM_MODELS_MAX, platformModelOrder, togglePlatformModel } from './platformModels.ts';

describe('managedQuotaText', () => {
  const limited: ManagedQuota = { enabled: true, state: 'limited', limited_window: 'weekly' };
  // Built from local time (month 11 is December) and formatted back in local time, so 08:00 is
  // expected in whichever time zone the tests run.
  const resets_at = new Date(2020, 11, 25, 8).toISOString();
  it.each<{ quota: ManagedQuota; zh: string; en: string }>([
    { quota: limited, zh: '已达到本周用量上限', en: 'Weekly usage limit reached' },
    {
      quota: { ...limited, limited_window: undefined, resets_at },
      zh: '已达到用量上限，2020年12月25日 08:00 恢复',
      en: 'Usage limit reached; resets Dec 25, 2020, 08:00',
    },
    {
      quota: { enabled: true, state: 'off', status: 'toString', stale: true },
      zh: '暂时不可用（额度服务暂时读不到，这是上次的结果）',
      en: 'Temporarily unavailable (usage limits unavailable right now; showing the last result)',
    },
    { quota: { ...limited, byok_id: 'another' }, zh: '', en: '' },
    { quota: { ...limited, enabled: false }, zh: '', en: '' },
    { quota: { enabled: true, state: 'ok' }, zh: '', en: '' },
  ])('is “$en”', ({ quota, zh, en }) => {
    // The key asked about is "key", so the quota of "another" gives no text. The status "toString"
    // must fall back to "unavailable" and not find the method that objects inherit.
    expect([managedQuotaText(quota, 'key', 'zh'), managedQuotaText(quota, 'key', 'en')]).toEqual([
      ...[zh, en],
    ]);
  });
});

it('lists what is recommended, then the user’s models, then the rest, each once', () => {
  const catalog = [
    ...[{ name: 'a' }, { name: 'unranked', tier: 'recommended' }, { name: 'b' }],
    ...[{ name: 'second', recommended: true, recommended_rank: 2 }],
    ...[{ name: 'first', recommended: true, recommended_rank: 1 }],
  ];
  // "gone" isn't in the catalog and is dropped. "first" is chosen as well as recommended and keeps
  // its earlier place, and "unranked" follows the ranks 1 and 2.
  expect(platformModelOrder(catalog, ['b', 'gone', 'first'])).toEqual([
    ...['first', 'second', 'unranked', 'b', 'a'],
  ]);
});

it('takes no more models than there is room for', () => {
  const full = Array.from({ length: PLATFORM_MODELS_MAX }, (_, index) => `m${index}`);
  // `toBe` asks for the same array, not an equal one: a full list is handed back untouched. Taking
  // out "m0" leaves one place, which the new model fills at the end.
  expect(togglePlatformModel(full, 'one more')).toBe(full);
  expect(togglePlatformModel(togglePlatformModel(full, 'm0'), 'one more').at(-1)).toBe('one more');
});
