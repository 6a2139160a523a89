import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import { beforeEach, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import {
  formatBytes,
  formatMoney,
  formatMonthDay,
  formatStorage,
  formatTraffic,
  isToBeOffered,
  renewsItself,
} from './serverFacts.ts';

const GB = 1024 ** 3;
const plan = { plan_id: 'plus', disk_gib: 40, traffic_gb_per_month: 1024 };
const storage = { used_bytes: 2 * GB, total_bytes: 40 * GB };

beforeEach(() => {
  setLanguage('en');
  return () => setLanguage('zh');
});

it.each([
  [0, '0 MB'],
  [524_288, '1 MB'],
  [GB, '1 GB'],
  [1.5 * GB, '1.5 GB'],
  [10.5 * GB, '11 GB'],
])('writes %d bytes as %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

it('tells of disk, traffic and price what is known', () => {
  const status = { state: 'ready', traffic_limit_bytes: 10 * GB };
  expect([
    formatStorage(plan, storage),
    formatStorage(undefined, storage),
    formatStorage(undefined, undefined),
    formatTraffic(plan, status),
    formatTraffic(undefined, undefined),
    formatMoney(1999, 'usd'),
    formatMoney(1999, 'EUR'),
    formatMonthDay('2027-01-18T12:00:00Z', 'zh'),
  ]).toEqual([
    '40 GB · 2 GB / 40 GB used',
    '2 GB / 40 GB',
    '—',
    '1024 GB outbound / month · Desktop today 0 MB / 10 GB',
    '—',
    '$19.99',
    '€19.99',
    '1月18日',
  ]);
});

const running: Environment = { state: 'running' };
it.each<[string, SubscriptionDetail | undefined, Environment | null, boolean]>([
  ['the subscription is still loading', undefined, null, false],
  ['the plan is over', { plus: { state: 'expired' } }, running, true],
  ['the plan is there', { plus: { state: 'active' } }, null, false],
  ['no plan is known, but a server runs', {}, running, false],
  ['neither is known', {}, null, true],
])('when %s, offers a server: %#', (_why, detail, env, isOffered) => {
  expect(isToBeOffered(detail, env)).toBe(isOffered);
});

it('tells a plan that renews from one that ends', () => {
  const online = { payment_channel: 'stripe' };
  const plus = { state: 'active' };
  const renews = [
    { plus, subscription: online },
    { plus, subscription: { ...online, cancel_at_period_end: true } },
    { plus: { state: 'canceled_pending' }, subscription: online },
    { plus },
  ].map(renewsItself);
  expect(renews).toEqual([true, false, false, false]);
});
