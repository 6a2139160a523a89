/*
 * Checks two functions that rework error texts: `scrubUpstreamHost` takes out hosts and splits off
 * the response as a detail, and `localizeLimitReset` rewrites a UTC reset time for another time
 * zone. The present is passed in, so the results don't depend on the day of the run.
 */
import { expect, it } from 'vitest';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { localizeLimitReset } from './localizeLimitReset.ts';
import { scrubUpstreamHost } from './scrubUpstreamHost.ts';

// In the detail a host with a dot becomes `upstream`, while the bare word `gateway` stays. An
// empty response gives no detail.
it.each([
  {
    text: ' 上游 api.example.com 返回 502（请求 8f，响应：{"host":"api.example.com"} (a) ） ',
    scrubbed: { text: '上游返回 502（请求 8f）', detail: '{"host":"upstream"} (a)' },
  },
  {
    text: '调用失败（502，上游 a.example，响应：a.example 与 gateway）',
    scrubbed: { text: '调用失败（502）', detail: 'upstream 与 gateway' },
  },
  {
    text: '上游gateway返回 502，响应：gateway）',
    scrubbed: { text: '上游返回 502）', detail: 'gateway' },
  },
  { text: '超时, 上游 gateway', scrubbed: { text: '超时' } },
  { text: '无响应，响应： ）', scrubbed: { text: '无响应）' } },
  { text: '上游繁忙，请重试', scrubbed: { text: '上游繁忙，请重试' } },
])('takes the hosts out of $text', ({ text, scrubbed }) => {
  // `toEqual` ignores undefined keys, so `detail: undefined` also fits the cases that list none.
  expect(scrubUpstreamHost(text, 'en')).toEqual(scrubbed);
});

it('takes no time for a long text without blanks', () => {
  // 60,000 characters that repeat the word before a host but never name one: a pattern that starts
  // over at each would slow down sharply.
  const text = '上游'.repeat(30_000);
  expect(cpuTimeMs(() => scrubUpstreamHost(text, 'zh'))).toBeLessThan(1000);
  expect(scrubUpstreamHost(text, 'zh').text).toBe(text);
});

// Shanghai is eight hours ahead, so 5pm UTC is 01:00 on the next day. At 15:00Z it is still 10
// March there and the date is written; at 16:00Z it is 11 March and the time is enough. At 17:30Z
// that hour has passed, so the next day's is meant.
it.each([
  ['2026-03-10T15:00Z', 'resets 5pm (UTC)', 'resets Mar 11, 01:00 (GMT+8)'],
  ['2026-03-10T16:00Z', 'resets 5pm (UTC)', 'resets 01:00 (GMT+8)'],
  ['2026-03-10T17:30Z', 'resets 5pm (UTC)', 'resets Mar 12, 01:00 (GMT+8)'],
  ['2026-03-10T01:00Z', 'resets 12:30pm (UTC)', 'resets 20:30 (GMT+8)'],
  ['2026-03-10T23:00Z', 'Resets 12 AM (UTC)', 'resets 08:00 (GMT+8)'],
  ['2026-12-30T01:00Z', 'resets January 2, 9am (UTC)', 'resets Jan 2, 17:00 (GMT+8)'],
  ['2027-01-02T01:00Z', 'resets Dec. 31 at 9:05pm (UTC)', 'resets Jan 1, 05:05 (GMT+8)'],
])('reads at %s that a limit %s', (now, text, local) => {
  const options = { locale: 'en', timeZone: 'Asia/Shanghai' } as const;
  const localized = localizeLimitReset(`Limit reached · ${text}.`, Date.parse(now), options);
  expect(localized).toBe(`Limit reached · ${local}.`);
});

it('tells it in Chinese', () => {
  const now = Date.parse('2026-03-10T16:00Z');
  const options = { locale: 'zh', timeZone: 'Asia/Shanghai' } as const;
  expect(localizeLimitReset('resets 4:30pm (UTC)', now, options)).toBe('resets 00:30 (GMT+8)');
  expect(localizeLimitReset('resets 9pm (UTC)', now, options)).toBe('resets 05:00 (GMT+8)');
});

// An impossible minute, day or month, or a missing zone, leaves the text whole.
it.each([
  'resets 5:60pm (UTC)',
  'resets Feb 30, 5pm (UTC)',
  'resets Foo 3, 5pm (UTC)',
  'resets 5pm',
])('leaves "%s" as it is', (text) => {
  expect(localizeLimitReset(text, Date.parse('2026-03-10T16:00Z'), { locale: 'en' })).toBe(text);
  // So does a present that is no number, or, below, a time zone that doesn't exist.
  expect(localizeLimitReset('resets 5pm (UTC)', NaN, { locale: 'en' })).toBe('resets 5pm (UTC)');
  const elsewhere = { locale: 'en', timeZone: 'Nowhere/City' } as const;
  expect(localizeLimitReset('resets 5pm (UTC)', 0, elsewhere)).toBe('resets 5pm (UTC)');
});
