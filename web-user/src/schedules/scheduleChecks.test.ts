import type { UpsertScheduleRequest } from '@qd/contracts/schedule.ts';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { setLanguage } from '#kit/text/language.ts';
import { validateScheduleRequest } from './scheduleChecks.ts';

const NOW_MS = Date.parse('2026-12-25T08:00:00Z');

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('zh'));

function check(fields: Partial<UpsertScheduleRequest>): void {
  const request: UpsertScheduleRequest = {
    ...{ project_id: 'p1', name: 'Prices', kind: 'agent', cron: '0 9 * * *' },
    ...{ timezone: 'Asia/Shanghai', spec: { prompt: 'Compare the prices' } },
    ...fields,
  };
  validateScheduleRequest(request, NOW_MS);
}

const once = (run_once_at: string) => ({ cron: undefined, run_once_at });
const spec = (fields: UpsertScheduleRequest['spec']) => ({ spec: { prompt: 'Go', ...fields } });

it.each<[why: string, fields: Partial<UpsertScheduleRequest>]>([
  ['64 emoji', { name: '🍵'.repeat(64) }],
  ['a prompt of 16 KiB', spec({ prompt: 'x'.repeat(16_384) })],
  ['a single run ahead', once('2026-12-25T08:00:01Z')],
  ['the shortest timeout', spec({ timeout_seconds: 60 })],
  ['a script', { kind: 'script', spec: { argv: ['node'] } }],
])('accepts %s', (_why, fields) => {
  expect(() => check(fields)).not.toThrow();
});

it.each<[message: string, fields: Partial<UpsertScheduleRequest>]>([
  ['Choose a project', { project_id: '', name: '' }],
  ['Task names must be 1–64 characters', { name: '  ', run_once_at: '' }],
  ['Task names must be 1–64 characters', { name: '茶'.repeat(65) }],
  ['Choose either a one-time or a repeating schedule', { run_once_at: '' }],
  ['Choose a valid date and time', once('')],
  ['The run time must be in the future', once('2026-12-25T08:00:00Z')],
  ['Choose how often it repeats', { cron: '' }],
  ['Enter a valid IANA time zone, e.g. Asia/Shanghai', { timezone: 'Mars/Olympus' }],
  ['Add instructions, up to 16 KiB', spec({ prompt: ' ' })],
  ['Add instructions, up to 16 KiB', spec({ prompt: '茶'.repeat(5462) })],
  ['Add a program to run', { kind: 'script', spec: { argv: [' '] } }],
  ['Timeout must be a whole number from 60 to 86400 seconds', spec({ timeout_seconds: 60.5 })],
  ['Timeout must be a whole number from 60 to 86400 seconds', spec({ timeout_seconds: 86_401 })],
])('says “%s”', (message, fields) => {
  expect(() => check(fields)).toThrow(message);
});
