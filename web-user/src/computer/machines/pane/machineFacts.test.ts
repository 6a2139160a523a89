/*
 * Checks the wording and the grouping behind the machine list with plain records and a fixed
 * clock, so that no result depends on the day of the run. Two tables compare the English half of
 * the status and summary texts. The last block reduces each group to a line of ids, head first,
 * which makes the row order and the order of older records visible at once.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import { describe, expect, it } from 'vitest';
import { groupMachineRecords, machineStatusText, machineSummaryText } from './machineFacts.ts';

const NOW_MS = Date.parse('2026-03-01T12:00:00Z');
const machine = (machine_id: string, fields: Partial<Machine> = {}): Machine => ({
  machine_id,
  kind: 'desktop',
  name: 'Mac',
  status: 'offline',
  ...fields,
});
const seen = (secondsAgo: number) => new Date(NOW_MS - secondsAgo * 1_000).toISOString();

// The ages sit on both sides of a unit change: 3,599 seconds is still 59 minutes, 3,600 is an
// hour. A time five seconds ahead of the clock reads as just now.
it.each([
  [59, 'Offline · just now'],
  [3_599, 'Offline · 59 min ago'],
  [3_600, 'Offline · 1 hr ago'],
  [90_000, 'Offline · 1d ago'],
  [-5, 'Offline · just now'],
])('seen %i seconds ago: %s', (secondsAgo, text) => {
  const known = machine('a', { last_seen_at: seen(secondsAgo) });
  expect(machineStatusText(known, NOW_MS).en).toBe(text);
});

it.each<[Partial<Machine>, string]>([
  [{ os_name: 'macOS', os_version: '15.3', client_version: '0.1.12' }, 'macOS 15.3 · 0.1.12'],
  [{ platform: 'linux', client_version: '0.1.12' }, 'Linux · 0.1.12'],
  [{ kind: 'robot', status: 'online' }, 'Server'],
  [{ status: 'revoked' }, 'Computer'],
])('describes %j', (fields, text) => {
  expect(machineSummaryText(machine('a', fields)).en).toBe(text);
});

describe('groupMachineRecords', () => {
  const cloud = machine('cloud', { kind: 'cloud_vm' });
  const old = machine('old', { last_seen_at: seen(900) });
  // The padded name must still match "Mac", since grouping trims names.
  const newer = machine('newer', { name: ' Mac ', last_seen_at: seen(9) });
  const online = machine('online', { status: 'online' });
  const revoked = machine('revoked', { status: 'revoked' });
  const phone = machine('phone', { kind: 'mobile' });
  const rowsOf = (machines: Machine[], current?: Machine) =>
    groupMachineRecords(machines, (one) => one === current).map(({ head, older }) =>
      [head, ...older].map(({ machine_id }) => machine_id).join(' '),
    );

  it.each([
    { machines: [old, cloud, online, newer, phone], rows: ['cloud', 'online old newer', 'phone'] },
    { machines: [old, newer], rows: ['newer old'] },
    { machines: [old, online, revoked], current: old, rows: ['old', 'online', 'revoked'] },
  ])('gives $rows', ({ machines, current, rows }) => {
    expect(rowsOf(machines, current)).toEqual(rows);
  });
});
