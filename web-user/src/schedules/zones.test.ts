import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import {
  withZoneLabel,
  zonedDateTimeParts,
  zonedWallTimeToIso,
  zoneLabel,
  zoneMismatchNotice,
} from './zones.ts';

const WINTER = '2026-12-26T01:00:00Z';
const SUMMER = '2026-07-01T12:00:00Z';

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('zh'));

describe('zonedWallTimeToIso', () => {
  it.each([
    ['2026-12-26', '09:00', 'Asia/Shanghai', '2026-12-26T01:00:00.000Z', 'ahead of UTC'],
    ['2026-07-01', '00:00', 'America/New_York', '2026-07-01T04:00:00.000Z', 'at midnight'],
    ['2026-03-08', '02:30', 'America/New_York', '2026-03-08T06:30:00.000Z', 'a skipped time'],
    ['2026-11-01', '01:30', 'America/New_York', '2026-11-01T05:30:00.000Z', 'a doubled time'],
    ['2026-12-26', '9:00', 'Asia/Shanghai', undefined, 'one digit of the hour'],
    ['2026-13-26', '09:00', 'Asia/Shanghai', undefined, 'no such month'],
    ['2026-12-26', '09:00', 'Mars/Olympus', undefined, 'no such zone'],
  ])('%s %s in %s is %s: %s', (...[date = '', time = '', zone = '', iso]) => {
    expect(zonedWallTimeToIso(date, time, zone)).toBe(iso);
  });

  it('is undone by reading the clock of the zone', () => {
    const at = zonedWallTimeToIso('2026-10-25', '23:45', 'Europe/Berlin') ?? '';
    expect(zonedDateTimeParts(at, 'Europe/Berlin')).toEqual({ date: '2026-10-25', time: '23:45' });
  });
});

it('gives no date for an instant or a zone that can’t be read', () => {
  expect(zonedDateTimeParts('soon', 'Asia/Shanghai')).toEqual({ date: '', time: '09:00' });
  expect(zonedDateTimeParts(WINTER, 'Mars/Olympus')).toEqual({ date: '', time: '09:00' });
});

it.each([
  ['Asia/Shanghai', WINTER, 'GMT+8 Shanghai'],
  ['Asia/Kolkata', WINTER, 'GMT+5:30 Kolkata'],
  ['America/Los_Angeles', SUMMER, 'GMT-7 Los Angeles'],
  ['America/Los_Angeles', WINTER, 'GMT-8 Los Angeles'],
  ['America/Argentina/Buenos_Aires', WINTER, 'GMT-3 Buenos Aires'],
  ['Europe/London', WINTER, 'GMT London'],
  ['Europe/Rome', WINTER, 'GMT+1 Rome'],
  ['Etc/UTC', WINTER, 'UTC'],
  ['utc', WINTER, 'UTC'],
  ['Mars/Olympus', WINTER, 'Mars/Olympus'],
  ['', WINTER, ''],
])('shows %s at %s as “%s”', (zone, at, label) => {
  expect(zoneLabel(zone, at)).toBe(label);
});

it('adds no zone to a missing time', () => {
  expect(withZoneLabel('—', 'Asia/Shanghai')).toBe('—');
  expect(withZoneLabel('09:00', undefined)).toBe('09:00');
  expect(withZoneLabel('09:00', 'Asia/Tokyo', WINTER)).toBe('09:00 (GMT+9 Tokyo)');
});

it('warns only where the clocks differ at that moment', () => {
  const notice =
    'Runs in the task time zone (GMT London), which differs from this device (GMT+1 Paris)';
  expect(zoneMismatchNotice('Europe/London', 'Europe/Paris', WINTER)).toBe(notice);
  expect(zoneMismatchNotice('Asia/Shanghai', 'Asia/Singapore', WINTER)).toBeUndefined();
  expect(zoneMismatchNotice('Europe/London', 'UTC', WINTER)).toBeUndefined();
  expect(zoneMismatchNotice('Europe/London', 'UTC', SUMMER)).toContain('GMT+1 London');
});
