import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';

/** The device on which the sample user's local projects live. */
export const SAMPLE_DEVICE = 'dev_laptop';

export interface SampleMachine extends Machine {
  policy?: MachinePolicy;
  /** Nothing of the user's runs behind the sample devices, so they are away. */
  seenDaysAgo?: number;
}

const EXEC = ['exec', 'project_scan'];

/** Machines of every kind and state: one is listed twice, and three go by the same name. */
export const SAMPLE_MACHINES: readonly SampleMachine[] = [
  {
    machine_id: 'm_cloud',
    kind: 'cloud_vm',
    name: 'Cloud server',
    status: 'online',
    os_name: 'Ubuntu',
    os_version: '24.04',
    platform: 'linux',
    capabilities: ['exec'],
  },
  {
    machine_id: 'm_laptop_before',
    device_id: SAMPLE_DEVICE,
    kind: 'desktop',
    name: 'Lin’s laptop',
    status: 'revoked',
    revoked_at: '2026-01-09T10:00:00.000Z',
    platform: 'macos',
    capabilities: EXEC,
  },
  {
    machine_id: 'm_laptop',
    device_id: SAMPLE_DEVICE,
    kind: 'desktop',
    name: 'Lin’s laptop',
    status: 'offline',
    seenDaysAgo: 2,
    platform: 'macos',
    exec_enabled: true,
    capabilities: EXEC,
  },
  {
    machine_id: 'm_mac_studio',
    device_id: 'dev_mac_studio',
    kind: 'desktop',
    name: 'Mac',
    status: 'offline',
    seenDaysAgo: 5,
    platform: 'macos',
    exec_enabled: true,
    capabilities: EXEC,
    policy: { permission_cap: 'auto' },
  },
  ...['dev_mac_home', 'dev_mac_lab'].map((device_id) => ({
    machine_id: device_id.replace('dev', 'm'),
    device_id,
    kind: 'desktop',
    name: 'Mac',
    status: 'offline',
    seenDaysAgo: 40,
    platform: 'macos',
    exec_enabled: true,
    capabilities: EXEC,
  })),
  {
    machine_id: 'm_build',
    device_id: 'dev_build',
    kind: 'server',
    name: 'Build server',
    status: 'offline',
    seenDaysAgo: 1,
    platform: 'linux',
    exec_enabled: false,
    capabilities: ['exec'],
  },
  {
    machine_id: 'm_phone',
    device_id: 'dev_phone',
    kind: 'mobile',
    name: 'Phone',
    status: 'offline',
    seenDaysAgo: 3,
    capabilities: [],
  },
];
