import type { ListPlansResponse, Plan } from '@qd/contracts/billing.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { afterEach, describe, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { parseCheckoutReturn, stripCheckoutQuery } from './checkoutQuery.ts';
import * as offer from './offer.ts';
import { isClientError, isGeoNoTarget, isGeoSoldOut, manageErrorText } from './planErrors.ts';
import { formatTraffic, planSpecLine } from './planSpecs.ts';
import { externalWaitLimit, formatPlanDate } from './planTimes.ts';

afterEach(() => setLanguage('zh'));

const plan = (fields: object = {}): Plan => ({
  ...{ plan_id: 'plus', status: 'on_sale', price_cents: 4900, currency: 'USD' },
  ...fields,
});

describe('pickOnSalePlan', () => {
  const plain = plan({ plan_id: 'plain' });
  const open = plan({ plan_id: 'open', geo_selectable: true });
  const old = plan({ plan_id: 'old', status: 'off_sale', geo_selectable: true });
  it.each([
    { plans: [old, plain, open], id: 'plain', picked: 'plain' },
    { plans: [old, plain, open], id: 'old', picked: 'open' },
    { plans: [old, plain], id: undefined, picked: 'plain' },
    { plans: [old], id: 'old', picked: undefined },
    { plans: undefined, id: undefined, picked: undefined },
  ])('picks $picked where $id is asked for', ({ plans, id, picked }) => {
    expect(offer.pickOnSalePlan(plans, id)?.plan_id).toBe(picked);
  });
});

describe('a test price', () => {
  const tested = plan({ plan_id: 'tested', test_price_cents: 100 });
  const untested = plan({ test_price_cents: null });
  it.each<{ why: string; list: object; of: Plan; price?: number; missing: boolean }>([
    {
      why: 'of the list',
      list: { test_price_cents: 200 },
      of: untested,
      price: 200,
      missing: false,
    },
    {
      ...{ why: 'of another plan', of: untested, missing: true },
      list: { plans: [tested, untested], test_price_cents: 200 },
    },
    { why: 'of another plan alone', list: { plans: [tested] }, of: untested, missing: false },
    { why: 'of its own', list: { plans: [tested] }, of: tested, price: 100, missing: false },
    { why: 'announced', list: { test_price_listed: true }, of: untested, missing: true },
    {
      ...{ why: 'not for this user', of: untested, missing: false },
      list: { plans: [tested], test_price_listed: null, test_price_cents: 200 },
    },
  ])('$why', ({ list, of, price, missing }) => {
    const answer = { plans: [of], ...list } as ListPlansResponse;
    expect(offer.testPriceOf(answer, of)).toBe(price);
    expect(offer.isTestPlanUnavailable(answer, of)).toBe(missing);
  });
});

it.each([
  [1990, 9900, '2 折', '80% off'],
  [350, 1000, '3.5 折', '65% off'],
  [290, 1000, '2.9 折', '71% off'],
  [995, 1000, '', ''],
  [9900, 9900, '', ''],
  [100, 0, '', ''],
])('names the discount of %i against %i', (cents, full, zh, en) => {
  expect(offer.discountTag(cents, full)).toBe(zh);
  setLanguage('en');
  expect(offer.discountTag(cents, full)).toBe(en);
});

it('takes a first month’s price only where it is one', () => {
  const intro = (fields: object) => offer.introPriceOf(plan(fields));
  expect(intro({ intro_price_cents: 990, intro_renewal_price_cents: 4900 })).toEqual({
    ...{ first: 990, renewal: 4900 },
  });
  expect(intro({ intro_price_cents: 4900, intro_renewal_price_cents: 4900 })).toBeUndefined();
  expect(intro({ intro_price_cents: 990, intro_renewal_price_cents: null })).toBeUndefined();
});

it('shows what a subscription costs: the test price before all others', () => {
  const price = (fields: object) => offer.plusPriceOf({ plan: plan(), ...fields });
  expect(price({ test_price_cents: 0, intro_renewal_price_cents: 2450 })).toMatchObject({
    ...{ cents: 0, test: true, off: '' },
  });
  expect(price({ test_price_cents: null, intro_renewal_price_cents: 2450 })).toMatchObject({
    ...{ cents: 2450, test: false, off: '5 折' },
  });
  expect(price({})).toMatchObject({ cents: 4900, off: '' });
});

it.each([
  [4900, undefined, '$49'],
  [1990, 'usd', '$19.90'],
  [1990, 'eur', '19.90 EUR'],
])('writes %i cents of %s as %s', (cents, currency, text) => {
  expect(offer.formatPrice(cents, currency)).toBe(text);
});

it('writes sizes', () => {
  setLanguage('en');
  expect([500, 1024, 1536, 2048].map(formatTraffic)).toEqual([
    ...['500 GB', '1 TB', '1536 GB', '2 TB'],
  ]);
  const small = { spec_summary: 'Small', public_ip: true };
  expect(planSpecLine(plan(small))).toBe('Small');
  expect(planSpecLine(plan({ ...small, vcpu: 4 }))).toBe('4 vCPU · Public IP');
});

it.each([
  ['?order_no=T1&pay=cancel', { orderNo: 'T1', canceled: true }],
  ['?order_no=T1&pay=done', { orderNo: 'T1', canceled: false }],
  ['?order_no=&pay=cancel', null],
])('reads what the payment page says in %s', (query, result) => {
  expect(parseCheckoutReturn(query)).toEqual(result);
});

it('takes nothing else out of the address', () => {
  expect(stripCheckoutQuery('https://a.example/app?a=1&order_no=T1&pay=cancel#/computer?b')).toBe(
    'https://a.example/app?a=1#/computer?b',
  );
  expect(stripCheckoutQuery('/app?order_no=T1')).toBe('/app');
});

it('waits for a payment a minute longer than it can be made', () => {
  const now = Date.parse('2026-12-30T12:00:00Z');
  const wait = (time?: string) => externalWaitLimit(time, now, 1) / 1000;
  expect(wait('2026-12-30T12:00:30Z')).toBe(90);
  expect(wait('2026-12-30T11:00:00Z')).toBe(60);
  expect(wait('soon')).toBe(0.001);
});

it('writes a day in the user’s language', () => {
  expect(formatPlanDate('2027-01-05T12:00:00Z')).toBe('1月5日');
  setLanguage('en');
  expect([formatPlanDate('2027-01-05T12:00:00Z'), formatPlanDate(null)]).toEqual(['Jan 5', '—']);
});

it('tells apart why an order or a change is refused', () => {
  const failure = (code: 'LIMIT_EXCEEDED' | 'CONFLICT' | 'RATE_LIMITED', details = {}) =>
    new ApiError(code, '', 400, { code, details });
  expect(isGeoSoldOut(failure('LIMIT_EXCEEDED'))).toBe(true);
  const noTarget = failure('LIMIT_EXCEEDED', { limited_by: 'geo_no_target' });
  expect([isGeoSoldOut(noTarget), isGeoNoTarget(noTarget)]).toEqual([false, true]);
  const all = [failure('RATE_LIMITED'), failure('CONFLICT'), new Error('offline')];
  expect(all.map(isClientError)).toEqual([false, true, false]);
  const notStripe = failure('CONFLICT', { reason: 'not_stripe_subscription' });
  expect(manageErrorText(notStripe, () => 'other')).toContain('不是在线付款');
  expect(manageErrorText(failure('CONFLICT'), () => 'other')).toBe('other');
});
