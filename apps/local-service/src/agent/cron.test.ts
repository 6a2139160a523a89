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
    next: '2027-03-29T00:30:00.000Z',
    why: 'clocks skip it',
  },
])('$cron in $zone is next due at $next $why', ({ cron, zone, next }) => {
  const atMs = nextCronTime(parseCron(cron)!, zone, Date.parse('2026-03-27T10:00:00.000Z'));
  expect(new Date(atMs!).toISOString()).toBe(next);
});

it.each(['* * * *', '60 * * * *', '* * 0 * *', '5-1 * * * *', '*/0 * * * *', 'a * * * *', ''])(
  'refuses "%s"',
  (cron) => expect(parseCron(cron)).toBeUndefined(),
);
