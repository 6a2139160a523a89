import { afterEach, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { describeSchedule, formatRunTime, upcomingDateOptions } from './scheduleTimes.ts';

const SHANGHAI = 'Asia/Shanghai';
/** A Friday afternoon in Shanghai. */
const NOW_MS = Date.parse('2026-12-25T08:00:00Z');

afterEach(() => setLanguage('zh'));

it.each([
  ['2026-12-25T13:05:00Z', 'Today 21:05', '今天 21:05'],
  ['2026-12-25T16:00:00Z', 'Tomorrow 00:00', '明天 00:00'],
  ['2026-12-24T01:00:00Z', 'Yesterday 09:00', '昨天 09:00'],
  ['2026-12-29T01:00:00Z', 'Tue 09:00', '周二 09:00'],
  ['2027-01-02T01:00:00Z', 'Jan 2 09:00', '1月2日 09:00'],
  ['2026-12-22T01:00:00Z', 'Dec 22 09:00', '12月22日 09:00'],
  ['soon', 'soon', 'soon'],
  [undefined, '—', '—'],
])('shows %s as “%s”', (at, en, zh) => {
  expect(formatRunTime(at, SHANGHAI, NOW_MS)).toBe(zh);
  setLanguage('en');
  expect(formatRunTime(at, SHANGHAI, NOW_MS)).toBe(en);
});

it.each([
  ['0 9 * * 1-5', undefined, 'Weekdays 09:00 (GMT+8 Shanghai)', '工作日 09:00（GMT+8 上海）'],
  ['30 18 * * 5', undefined, 'Every Fri 18:30 (GMT+8 Shanghai)', '每周五 18:30（GMT+8 上海）'],
  [
    '0 9 1 * *',
    undefined,
    'Monthly on day 1 09:00 (GMT+8 Shanghai)',
    '每月 1 日 09:00（GMT+8 上海）',
  ],
  ['0 9,18 * * *', undefined, '0 9,18 * * * (GMT+8 Shanghai)', '0 9,18 * * *（GMT+8 上海）'],
  ['*/15 * * * *', undefined, 'Every 15 min', '每 15 分钟'],
  ['0 * * * *', undefined, 'Every 1 h', '每 1 小时'],
  [
    undefined,
    '2026-12-26T01:00:00Z',
    'Once · Tomorrow 09:00 (GMT+8 Shanghai)',
    '一次 · 明天 09:00（GMT+8 上海）',
  ],
])('describes %s %s as “%s”', (cron, once, en, zh) => {
  const times = { cron, run_once_at: once, timezone: SHANGHAI };
  expect(describeSchedule(times, NOW_MS)).toBe(zh);
  setLanguage('en');
  expect(describeSchedule(times, NOW_MS)).toBe(en);
});

it('offers seven days, each once, also when the clocks go back', () => {
  setLanguage('en');
  // Half past midnight on the day that has 25 hours.
  const nowMs = Date.parse('2026-11-01T04:30:00Z');
  expect(upcomingDateOptions('America/New_York', '2026-12-24', nowMs)).toEqual([
    ['2026-12-24', '2026-12-24'],
    ['2026-11-01', 'Today Nov 1'],
    ['2026-11-02', 'Tomorrow Nov 2'],
    ['2026-11-03', 'Nov 3 Tue'],
    ['2026-11-04', 'Nov 4 Wed'],
    ['2026-11-05', 'Nov 5 Thu'],
    ['2026-11-06', 'Nov 6 Fri'],
    ['2026-11-07', 'Nov 7 Sat'],
  ]);
  expect(upcomingDateOptions('Mars/Olympus', '2026-12-24', nowMs)).toHaveLength(1);
});
