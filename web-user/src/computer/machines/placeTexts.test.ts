/*
 * Checks what the choice of a run environment says about devices: why one can't take a task, what
 * is shown beneath its name, and which duplicate records are hidden. The cases start from one
 * online desktop and a task without special needs, and each changes only the fields it is about.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import { expect, it } from 'vitest';
import { foldDuplicateMachines } from './machineRules.ts';
import { machineBlockText, machineDetailText, type TaskNeeds } from './placeTexts.ts';

const machine = (fields: Partial<Machine> = {}): Machine => ({
  machine_id: 'm1',
  device_id: 'd1',
  kind: 'desktop',
  name: 'Mac',
  status: 'online',
  ...fields,
});
const needs: TaskNeeds = {
  harness: 'codex',
  localExec: undefined,
  localDeviceId: undefined,
  isOfflineOk: false,
  replicas: undefined,
};

// Being offline is forgiven only for an offline device, not for a revoked one. Known replicas
// outrank the device id: the machine is d1 and the project's device d2, yet m1 among the replicas
// is enough.
it.each([
  { why: undefined, of: machine() },
  { why: 'Device removed. Choose another environment', of: undefined },
  { why: 'Device offline', of: machine({ status: 'offline' }) },
  { why: undefined, of: machine({ status: 'offline' }), isOfflineOk: true },
  { why: 'Device offline', of: machine({ status: 'revoked' }), isOfflineOk: true },
  { why: 'Execution disabled', of: machine({ exec_enabled: false }) },
  { why: 'Execution disabled', of: machine(), policy: { exec_enabled: false } },
  { why: 'This project is not on this device', of: machine(), localDeviceId: 'd2' },
  { why: undefined, of: machine(), localDeviceId: 'd2', replicas: new Set(['m1']) },
  { why: /^The selected agent can’t run on a device yet/, of: machine(), harness: 'pi' },
])('says "$why"', ({ why, of, policy, ...fields }) => {
  const text = machineBlockText(of, policy, { ...needs, ...fields })?.en;
  if (why === undefined) expect(text).toBeUndefined();
  else expect(text).toMatch(why);
});

// An empty policy counts as none. The client version shows only while the system's name and
// version are unknown.
it('describes a device by what tasks may do there, and without a policy by its system', () => {
  const mac = machine({ platform: 'macos', client_version: '1.2' });
  expect([
    machineDetailText(mac, { exec_scope: 'custom', permission_cap: 'auto' }).en,
    machineDetailText(mac, {}).en,
    machineDetailText({ ...mac, os_name: ' macOS ', os_version: '15.3' }).en,
  ]).toEqual(['Selected folders · Approve for me', 'macOS · 1.2', 'macOS 15.3']);
});

it('hides what a device was before, and never what is online or kept', () => {
  const at = (machine_id: string, name: string, day: string, status = 'offline') =>
    machine({ machine_id, name, status, last_seen_at: `2026-01-${day}T00:00:00Z` });
  const machines = [
    at('old', 'Mac ', '01'),
    at('new', 'Mac', '05'),
    at('gone', 'Shop', '09'),
    at('here', 'Shop', '01', 'online'),
    at('kept', 'Shop', '01'),
  ];
  // "gone" was seen later than "here" but gives way because "here" is online. "kept" stays only
  // through the callback.
  const shown = foldDuplicateMachines(machines, ({ machine_id }) => machine_id === 'kept');
  expect(shown.map(({ machine_id }) => machine_id)).toEqual(['new', 'here', 'kept']);
});
