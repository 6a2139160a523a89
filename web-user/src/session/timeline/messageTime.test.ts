/*
 * Checks the short and the full time of a message in both languages against a fixed clock, so that
 * calendar days and not hours passed decide the wording.
 */
import { expect, it } from 'vitest';
import { fullMessageTime, messageTime } from './messageTime.ts';

/**
 * Takes local parts, so the expected texts hold in whatever time zone the tests run.
 */
const local = (...parts: [number, number, number, number, number]) =>
  new Date(...parts).toISOString();
/**
 * Months count from zero, so this is 1 March, 00:01. A message from 23:59 is two minutes old and
 * still reads as yesterday's.
 */
const now = new Date(2026, 2, 1, 0, 1).getTime();

it.each([
  { at: local(2026, 2, 1, 0, 0), zh: '00:00', en: '00:00' },
  { at: local(2026, 2, 2, 9, 5), zh: '09:05', en: '09:05' },
  { at: local(2026, 1, 28, 23, 59), zh: '昨天 23:59', en: 'Yesterday 23:59' },
  { at: local(2026, 0, 2, 8, 0), zh: '1月2日 08:00', en: 'Jan 2 08:00' },
  { at: local(2025, 11, 31, 8, 0), zh: '2025年12月31日 08:00', en: 'Dec 31, 2025 08:00' },
  { at: 'soon', zh: '', en: '' },
  { at: undefined, zh: '', en: '' },
])('$at reads "$en" on the first of March 2026', ({ at, zh, en }) => {
  expect([messageTime(at, 'zh', now), messageTime(at, 'en', now)]).toEqual([zh, en]);
});

it('names the whole date on request', () => {
  const at = local(2026, 2, 1, 0, 0);
  expect(fullMessageTime(at, 'zh')).toBe('2026年3月1日 00:00');
  expect(fullMessageTime(at, 'en')).toBe('Mar 1, 2026 00:00');
});
