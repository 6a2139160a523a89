import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { describe, expect, it } from 'vitest';
import type { TimerEventSummary } from '../events/sessionEvent.ts';
import {
  buildTimerCreateRequest,
  formatTimerTime,
  sessionTimerState,
  timerEventText,
  timerOnBusy,
  timerRenewalRequest,
  timerTriggeredText,
  type NewTimerForm,
} from './sessionTimers.ts';

const NOW = '2026-05-01T12:00:00Z';
const nowMs = Date.parse(NOW);
const oneShot = { cron: undefined, run_once_at: NOW };

function timer(fields: Partial<ScheduleTask> = {}): ScheduleTask {
  return {
    task_id: 't1',
    scope: 'session',
    source_session_id: 's1',
    name: 'Check',
    kind: 'agent',
    cron: '0 * * * *',
    timezone: 'UTC',
    enabled: true,
    spec: { prompt: 'Check the build' },
    ...fields,
  };
}

describe('sessionTimerState', () => {
  it.each<{ fields: Partial<ScheduleTask>; state: string }>([
    { fields: { expires_at: '2026-05-02T13:00:00Z' }, state: 'active' },
    { fields: { expires_at: '2026-05-02T12:00:00Z' }, state: 'expiring' },
    { fields: { expires_at: '2026-05-02T11:00:00Z', enabled: false }, state: 'off' },
    { fields: { expires_at: NOW, enabled: false }, state: 'expired' },
    { fields: { expires_at: 'soon' }, state: 'active' },
    { fields: { ...oneShot, expires_at: NOW }, state: 'active' },
    { fields: { ...oneShot, expires_at: NOW, enabled: false }, state: 'off' },
    { fields: {}, state: 'active' },
  ])('of $fields is $state', ({ fields, state }) => {
    expect(sessionTimerState(timer(fields), nowMs)).toBe(state);
  });
});

it('a timer that runs once waits for a busy session, a repeating one skips', () => {
  expect(timerOnBusy(timer(oneShot))).toBe('queue');
  expect(timerOnBusy(timer())).toBe('skip');
  expect(timerOnBusy(timer({ spec: { on_busy: 'queue' } }))).toBe('queue');
});

describe('timerRenewalRequest', () => {
  it('repeats the timer, without what it does not have', () => {
    expect(timerRenewalRequest(timer({ next_run_at: NOW }), nowMs)).toStrictEqual({
      task_id: 't1',
      scope: 'session',
      source_session_id: 's1',
      name: 'Check',
      kind: 'agent',
      cron: '0 * * * *',
      timezone: 'UTC',
      spec: { prompt: 'Check the build' },
      enabled: true,
      renew: true,
    });
  });

  it('turns on only what its expiry had turned off', () => {
    const renewed = (expiresAt: string) =>
      timerRenewalRequest(timer({ enabled: false, expires_at: expiresAt }), nowMs).enabled;
    expect(renewed('2026-05-01T11:00:00Z')).toBe(true);
    expect(renewed('2026-05-01T13:00:00Z')).toBe(false);
  });
});

describe('buildTimerCreateRequest', () => {
  const form: NewTimerForm = { prompt: ' Go on ', mode: 'delay', minutes: 10, cron: '' };

  it('asks for a delay in seconds or for a cron rule', () => {
    const request = {
      scope: 'session',
      source_session_id: 's1',
      name: 'Go on',
      kind: 'agent',
      timezone: 'UTC',
      spec: { prompt: 'Go on' },
    };
    expect(buildTimerCreateRequest('s1', form, 'UTC')).toEqual({ ...request, delay_seconds: 600 });
    expect(
      buildTimerCreateRequest('s1', { ...form, mode: 'cron', cron: ' */5 * *  * * ' }, 'UTC'),
    ).toEqual({ ...request, cron: '*/5 * *  * *' });
  });

  it('cuts a long name without breaking a character', () => {
    const name = '😀'.repeat(70);
    expect(buildTimerCreateRequest('s1', { ...form, name }, 'UTC').name).toBe('😀'.repeat(64));
  });

  it.each<{ fields: Partial<NewTimerForm>; message: string }>([
    { fields: { prompt: ' ' }, message: 'Enter a prompt' },
    { fields: { minutes: 0 }, message: 'Minutes must be a whole number from 1 to 10080' },
    { fields: { minutes: 1.5 }, message: 'Minutes must be a whole number from 1 to 10080' },
    { fields: { minutes: 10_081 }, message: 'Minutes must be a whole number from 1 to 10080' },
    { fields: { minutes: NaN }, message: 'Minutes must be a whole number from 1 to 10080' },
    {
      fields: { mode: 'cron', cron: '* * * *' },
      message: 'Enter a cron expression (at least 5 minutes apart)',
    },
  ])('refuses $fields', ({ fields, message }) => {
    expect(() => buildTimerCreateRequest('s1', { ...form, ...fields }, 'UTC', 'en')).toThrow(
      expect.objectContaining({ message, msg: expect.objectContaining({ en: message }) }),
    );
  });
});

describe('timerEventText', () => {
  it.each<Partial<TimerEventSummary> & { text: string }>([
    { action: 'created', text: 'Created timer “Check”' },
    {
      action: 'skipped',
      reason: 'session_busy',
      text: 'Timer “Check” skipped this run: Session busy',
    },
    { action: 'skipped', reason: 'toString', text: 'Timer “Check” skipped this run: toString' },
    { action: 'skipped', text: 'Timer “Check” skipped this run: —' },
    { action: 'expiring', text: 'Timer “Check” expires soon (—). Renew it to extend by 7 days' },
    { action: 'cancelled', text: 'Timer “Check” was turned off' },
    {
      action: 'cancelled',
      reason: 'user',
      text: 'Timer “Check” was turned off: Turned off by you',
    },
    {
      action: 'failed',
      reason: 'user',
      text: 'Timer “Check” didn’t run this time: it timed out in the queue and was removed. It will still fire at the next scheduled time',
    },
    { action: 'moved', text: 'Timer “Check” changed' },
  ])('says of $action for $reason: $text', ({ text, action = '', reason }) => {
    expect(timerEventText({ task_id: 't1', name: 'Check', action, reason }).en).toBe(text);
  });
});

it('a message of a timer without a name bears the general one', () => {
  expect(timerTriggeredText('').en).toBe('Timer fired · Session timer');
});

it('formatTimerTime writes midnight as hour 00, and a dash for no time', () => {
  const midnight = new Date(2026, 4, 1, 0, 7).toISOString();
  expect(formatTimerTime(midnight, 'en')).toBe('5/1, 00:07');
  expect(formatTimerTime(midnight, 'zh')).toBe('5/1 00:07');
  expect(formatTimerTime('soon', 'en')).toBe('—');
});
