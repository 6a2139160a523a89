/*
 * Checks the pure functions behind the quota sheet: the wording of the description, the choice of
 * the window to report, and the accounts offered as a replacement. Times are made relative to one
 * fixed moment that is also passed in as now, so the results don't depend on the clock.
 */
import type { ModelChoiceGroup, ModelConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import { sameInBoth } from '../sourceNames.ts';
import { pausedWindow, quotaDescription, sameProviderAccounts } from './quota.ts';

const NOW = Date.parse('2030-01-01T00:00:00Z');
const inMinutes = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString();

describe('quotaDescription', () => {
  // 134 minutes split into 2h 14m, and 120 leave out the minutes. Half a minute is rounded up to
  // 1m, while a reset 5 minutes ago drops the time altogether. `seven_day` has no wording of its
  // own and reads as the general usage limit.
  it.each([
    { window: 'five_hour', minutes: 134, text: 'its 5-hour limit.*Resets in about 2h 14m' },
    { window: 'seven_day', minutes: 120, text: 'its usage limit.*Resets in about 2h\\.' },
    { window: 'five_hour', minutes: 0.5, text: 'about 1m' },
    { window: 'five_hour', minutes: -5, text: '5-hour limit.*are kept\\.$' },
    { window: undefined, minutes: undefined, text: 'usage limit.*are kept\\.$' },
  ])('tells of $window in $minutes min', ({ window, minutes, text }) => {
    const resets_at = minutes === undefined ? undefined : inMinutes(minutes);
    // With a pause detail the groups aren't consulted, which is why an empty list will do below.
    const session = fakeSession({ pause_detail: { window, resets_at } });
    const { en } = quotaDescription(sameInBoth('Studio'), pausedWindow(session, [], NOW));
    expect(en).toMatch(new RegExp(`^Studio hit .*${text}`));
  });
});

it('finds the window that ends last, where the session itself doesn’t tell', () => {
  // The minutes decide the rest: more than 60 makes a `seven_day` window, and 999 marks one that
  // isn't used up.
  const group = (source_ref: string, ...minutes: number[]): ModelChoiceGroup => ({
    source: 'user_subscription',
    provider: 'claude',
    source_ref,
    rate_windows: minutes.map((left) => ({
      kind: left > 60 ? 'seven_day' : 'five_hour',
      status: left === 999 ? 'ok' : 'rejected',
      resets_at: inMinutes(left),
    })),
  });
  const session = fakeSession({ subscription_provider: 'claude', source_ref: '1' });
  // For the session's account, 30 and 90 are rejected and 90 ends later. 999 is skipped as `ok`,
  // and 600 belongs to another account. The ref `1` has to match `sa_1` for this to work.
  const groups = [group('sa_1', 30, 90, 999), group('sa_2', 600)];
  expect(pausedWindow(session, groups, NOW)).toEqual({ kind: 'seven_day', leftMs: 90 * 60_000 });
});

it('offers the provider’s other accounts that work', () => {
  const account = (account_id: string, fields = {}): SubscriptionAccount => ({
    ...{ account_id, provider: 'claude', state: 'active' },
    ...fields,
  });
  // The last three accounts each fail a different condition: state, disconnecting, provider.
  const config: ModelConfig = {
    subscriptions: [
      account('sa_claude'),
      account('sa_2'),
      account('sa_3', { state: 'needs_reauth' }),
      account('sa_4', { disconnecting: true }),
      account('sa_5', { provider: 'chatgpt' }),
    ],
  };
  // An older session names the provider alone.
  const { current, others } = sameProviderAccounts({ provider: 'claude' }, config);
  // Without a ref the provider stands in for it, so `claude` resolves to `sa_claude`, which is
  // then kept out of the others.
  expect([current?.account_id, others.map(({ account_id }) => account_id)]).toEqual([
    'sa_claude',
    ['sa_2'],
  ]);
});
