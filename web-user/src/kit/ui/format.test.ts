import { expect, it } from 'vitest';
import { formatCents, formatDateTime, formatDateZh, formatUsd } from './format.ts';

const now = '2026-07-29T12:00:00Z';

it.each([
  { value: '2026-03-04T16:05:00Z', locale: 'en-US', text: /^Mar 4, 16:05$/ },
  { value: '2026-03-04T00:05:00Z', locale: 'zh-CN', text: /^3月4日 00:05$/ },
  { value: '2025-12-31T23:30:00Z', locale: 'en-US', text: /^Dec 31, 2025, 23:30$/ },
  { value: '', locale: 'en-US', text: /^-$/ },
  { value: 'soon', locale: 'en-US', text: /^-$/ },
])('writes "$value" for $locale', ({ value, locale, text }) => {
  expect(formatDateTime(value, { locale, now, timeZone: 'UTC' })).toMatch(text);
});

it('takes the year from the given time zone', () => {
  const options = { now: '2026-01-01T00:30:00Z', timeZone: 'America/New_York' };
  expect(formatDateTime('2025-12-31T20:00:00Z', options)).toMatch(/^Dec 31, 15:00$/);
});

it('writes dates and amounts', () => {
  expect(formatDateZh(new Date(2026, 2, 4))).toBe('2026/03/04');
  expect(formatDateZh(null)).toBe('-');
  expect([formatCents(1234), formatCents(1234, 'EUR'), formatUsd(3)]).toEqual([
    '$12.34',
    '12.34',
    '$3.00',
  ]);
});
