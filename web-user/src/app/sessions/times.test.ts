/*
 * Fixes the borders between the wordings for a past time, each against a given noon or midnight,
 * so that the day of the test run doesn't matter.
 */
import { expect, it, vi } from 'vitest';
import { dayGroup, relativeTime, timeAgo } from './times.ts';

/**
 * Without an offset the text is read in the local zone, as `Date.parse` reads the other side, so
 * both shift together.
 */
const iso = (time: string) => new Date(time).toISOString();

// Seconds are rounded before they are compared: 59.4 becomes 59 and stays "Just now", 59.6 becomes
// 60 and makes a minute. Larger units round down, so 7199 seconds are one hour.
it.each([
  ['2026-03-05T12:00:59.600', 'Just now', 'the clocks of service and computer differ'],
  ['2026-03-05T11:59:00.600', 'Just now', '59.4 seconds'],
  ['2026-03-05T11:59:00.400', '1 min ago', '59.6 seconds'],
  ['2026-03-05T10:00:01', '1 hr ago', 'not yet two hours'],
  ['2026-02-27T12:00:00', '6d ago', 'six days'],
  ['2026-02-26T12:00:00', 'Feb 26', 'a week'],
])('shows %s at noon on March 5 as "%s": %s', (time, text) => {
  expect(relativeTime(iso(time), Date.parse('2026-03-05T12:00')).en).toBe(text);
});

it('begins small within a text', () => {
  const ago = ['2026-03-05T12:00', '2026-02-26T12:00'].map((time) =>
    timeAgo(iso(time), Date.parse('2026-03-05T12:00')),
  );
  expect(ago).toEqual([
    { zh: '刚刚', en: 'just now' },
    { zh: '2月26日', en: 'Feb 26' },
  ]);
});

it('shows nothing for a time that is missing or unreadable', () => {
  expect([relativeTime(undefined), relativeTime('soon')]).toEqual([
    { zh: '', en: '' },
    { zh: '', en: '' },
  ]);
  expect(dayGroup('soon').en).toBe('Earlier');
});

// Days are counted between midnights and rounded: 25 hours give 1, and 47 hours give 2, where
// rounding down would give 1.
it.each([
  ['2026-10-26T00:01', '2026-10-27T00:00', '今天', 'a time to come'],
  ['2026-10-26T00:01', '2026-10-25T00:00', '昨天', 'a day of 25 hours'],
  ['2026-10-26T00:01', '2026-10-24T23:59', '10月24日', 'two days, 24 hours and 3 minutes'],
  ['2026-03-30T12:00', '2026-03-28T12:00', '3月28日', 'two days, one of them with 23 hours'],
])('at %s puts %s under %s: %s', (now, time, heading) => {
  // Comes before any parsing, since the table holds plain text that must be read in Berlin's time.
  vi.stubEnv('TZ', 'Europe/Berlin');
  expect(dayGroup(iso(time), Date.parse(now)).zh).toBe(heading);
});
