/*
 * Pins down the words and times that desk states turn into, using the real message formatter in
 * English, so the expected values are what users read. Each case gives just the fields that matter
 * to it.
 */
import { formatMessage, type TextTemplate, type TextValues } from '@qd/core/text.ts';
import { expect, it } from 'vitest';
import type { Desk } from '../desktop-connection/index.ts';
import { controlSummary, formatControlTime, statusText } from './deskStates.ts';

const t = (pair: TextTemplate, values?: TextValues) => formatMessage(pair, 'en', values);

// Several rows differ by a single field, which fixes the order of the checks: `notReady`, for
// instance, turns "Desktop starting" into "Getting the desktop ready".
it.each<[string, Partial<Desk>]>([
  ['Connected · 42 ms', { phase: 'on' }],
  ['Reconnecting', { phase: 'on', conn: 'reconnecting' }],
  ['Not connected', { phase: 'on', conn: 'limited' }],
  ['Getting the desktop ready', { phase: 'on', starting: true, status: { state: 'starting' } }],
  ['Desktop starting', { phase: 'connecting', starting: true }],
  ['Getting the desktop ready', { phase: 'connecting', starting: true, notReady: true }],
  ['Connecting', { phase: 'connecting' }],
  ['Desktop unavailable', { phase: 'error', failed: true }],
  ['The desktop isn’t ready yet', { phase: 'error', timedOut: true }],
  ['Connection lost', { phase: 'error' }],
  ['Desktop unavailable', { phase: 'unsupported' }],
  ['Not connected', { phase: 'idle' }],
])('says "%s" of %j', (text, desk) => {
  // Every row gets a latency of 42, yet only the live one may show it.
  expect(statusText({ starting: false, conn: 'ok', ...desk } as Desk, t, 42)).toBe(text);
});

it('knows this window’s control from that of another one', () => {
  // The grant has epoch 3, so a view holding 3 has control, while one holding 2 or none doesn't,
  // although `self` is true.
  const taken = { state: 'ready', controller: { self: true }, control_epoch: 3, running_tasks: 2 };
  const free = { state: 'ready', running_tasks: 1 };
  expect([
    controlSummary(taken, 3, t),
    controlSummary(taken, 2, t),
    controlSummary(taken, undefined, t),
    controlSummary(free, undefined, t),
    controlSummary({ state: 'ready' }, undefined, t),
  ]).toEqual([
    'You have control',
    'Controlled elsewhere',
    'Controlled elsewhere',
    'Agent is running 1 task',
    'Idle',
  ]);
});

it('counts the minutes in control past the hour', () => {
  // 134,900 ms is cut to 134 whole seconds, or 2 minutes and 14 seconds. 3,661 seconds give 61
  // minutes and 1 second, and a negative time counts as zero.
  expect([-5, 134_900, 3_661_000].map(formatControlTime)).toEqual(['00:00', '02:14', '61:01']);
});
