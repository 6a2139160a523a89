import type { BillingOrder, Plan } from '@qd/contracts/billing.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import { billingCsv, billingCsvFileName } from './billingCsv.ts';
import {
  billingQuery,
  resolveBillingRange,
  type BillingFilter,
  type BillingPreset,
} from './billingRange.ts';
import { billingAmountText, billingRows, billingStatusText } from './billingRows.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
/** In Shanghai, 1 January has begun. */
const newYear = Date.parse('2026-12-31T16:00:00Z');

describe('the range of a filter', () => {
  const resolve = (range: BillingPreset, from = '', to = '') =>
    resolveBillingRange({ range, from, to } satisfies BillingFilter, newYear);

  it('has its days in Shanghai, and counts them', () => {
    expect((['all', 'month', '30', '90'] as const).map((range) => resolve(range))).toEqual([
      {},
      { from: '2027-01-01', to: '2027-01-01' },
      { from: '2026-12-03', to: '2027-01-01' },
      { from: '2026-10-04', to: '2027-01-01' },
    ]);
  });

  it.each([
    ['2026-02-01', '2026-02-01', { from: '2026-02-01', to: '2026-02-01' }],
    ['2026-02-02', '2026-02-01', { error: 'order' }],
    ['', '2026-02-01', { error: 'missing' }],
    ['2026-02-01', '2026-02-30', { error: 'missing' }],
  ])('from %j to %j is %o', (from, to, range) =>
    expect(resolve('custom', from, to)).toEqual(range),
  );

  it('reaches the service with its last day whole', () => {
    expect(billingQuery({ from: '2026-12-31', to: '2026-12-31' })).toEqual({
      from: '2026-12-31T00:00:00+08:00',
      to: '2027-01-01T00:00:00+08:00',
    });
    expect(billingQuery({})).toEqual({});
  });
});

describe('the lines of the history', () => {
  const created_at = '2026-12-31T23:30:00Z';
  const plans: Plan[] = [
    { plan_id: 'plus', included_model_plan: {}, period_days: 30 },
    { plan_id: 'server', os_family: 'linux', name: '=1+1 "x"' },
  ];
  const order = (order_no: string, rest: Partial<BillingOrder>): BillingOrder => ({
    ...{ order_no, created_at, amount_cents: 2000, status: 'paid', kind: 'new' },
    ...rest,
  });
  const orders = [
    order('1', { plan_id: 'plus', gift_amount_usd: 5, gift_status: 'manual_review' }),
    order('2', { plan_id: 'server', status: 'pending' }),
    order('3', { status: 'closed', closed_reason: 'expired', kind: 'constructor' }),
    order('4', { created_at: 'soon', gift_amount_usd: 5 }),
    order('5', { created_at: '2027-01-02T00:00:00Z', status: 'refunded', amount_cents: 0 }),
  ];
  const rows = billingRows(orders, plans, t);

  it('tell what was paid, given or is still open, the newest first', () => {
    const lines = rows.map((row) => [
      row.key,
      row.item,
      billingAmountText(row),
      billingStatusText(row, t),
      row.statusNote,
    ]);
    expect(lines).toEqual([
      ['5', 'Cloud server · Activation', '0.00', 'Refunded', undefined],
      ['1', 'Plus plan · monthly', '−20.00', 'Succeeded', undefined],
      [
        ...['2', 'Cloud server · Ubuntu =1+1 "x" · Activation', '20.00'],
        ...['Awaiting payment', 'Awaiting payment'],
      ],
      ['3', 'Cloud server', '−20.00', 'Failed', 'Closed: expired'],
      ['1-gift', 'Bonus credit', '+5.00', 'Processing', 'Under manual review'],
    ]);
  });

  it('go into a spreadsheet as texts that it never runs, and as numbers', () => {
    const [, paid, unpaid] = rows;
    const formula = { ...rows.at(-1)!, item: '=HYPERLINK("x")' };
    expect(billingCsv([paid!, unpaid!, formula], t).split('\r\n')).toEqual([
      '\uFEFF"Time (Asia/Shanghai)","Item","Amount (USD)","Status"',
      '"2027-01-01 07:30:00","Plus plan · monthly",-20.00,"Succeeded"',
      '"2027-01-01 07:30:00","Cloud server · Ubuntu =1+1 ""x"" · Activation",20.00,"Awaiting payment"',
      `"2027-01-01 07:30:00","'=HYPERLINK(""x"")",5.00,"Processing"`,
      '',
    ]);
    expect(billingCsvFileName({}, newYear)).toBe('billing-all-2027-01-01.csv');
    expect(billingCsvFileName({ from: '2026-01-01', to: '2026-02-01' }, newYear)).toBe(
      'billing-2026-01-01-2026-02-01.csv',
    );
  });
});
