import { expect, it } from 'vitest';
import { nextCronTime, parseCron } from './cron.ts';

it.each([
  { cron: '*/15 * * * *', zone: 'UTC', next: '2026-03-27T10:15:00.000Z' },
  { cron: '0 9 * * 1-5', zone: 'Asia/Shanghai', next: '2026-03-30T01:00:00.000Z' },
  { cron: '30 8 * * *', zone: 'Asia/Kolkata', next: '2026-03-28T03:00:00.000Z' },
  { cron: '0 0 29 2 *', zone: 'UTC', next: '2028-02-29T00:00:00.000Z' },
  { cron: '0 12 1 * 7', zone: 'UTC', next: '2026-03-29T12:00:00.000Z', why: 'either day fits' },
  {
    cron: '30 2 29 3 *',
    zone: 'Europe/Berlin',
    next: '2026-03-29T01:00:00.000Z',
    why: 'after the gap of the clocks',
  },
])('$cron in $zone is next due at $next $why', ({ cron, zone, next }) => {
  const atMs = nextCronTime(parseCron(cron)!, zone, Date.parse('2026-03-27T10:00:00.000Z'));
  expect(new Date(atMs!).toISOString()).toBe(next);
});

it.each(['* * * *', '60 * * * *', '* * 0 * *', '5-1 * * * *', '*/0 * * * *', 'a * * * *', ''])(
  'refuses "%s"',
  (cron) => expect(parseCron(cron)).toBeUndefined(),
);

/** New York skips 02:00 to 03:00 on March 8, 2026, and has 01:00 to 02:00 twice on November 1. */
it.each([
  { cron: '30 2 * * *', from: '2026-03-07', at: ['07T07:30', '08T07:00', '09T06:30'] },
  { cron: '30 1 * * *', from: '2026-10-31', at: ['31T05:30', '01T05:30', '02T06:30'] },
  { cron: '0 * * * *', from: '2026-11-01', at: ['01T01:00', '01T02:00', '01T03:00'] },
])('$cron runs in New York at $at when the clocks change', ({ cron, from, at }) => {
  const rule = parseCron(cron)!;
  let atMs = Date.parse(`${from}T00:00:00Z`);
  const due = at.map(() => {
    atMs = nextCronTime(rule, 'America/New_York', atMs)!;
    return new Date(atMs).toISOString().slice(8, 16);
  });
  expect(due).toEqual(at);
});
