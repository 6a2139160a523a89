import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { harnessExecText, harnessLacksExecText } from './execTexts.ts';
import { isCloudVm } from './machineRules.ts';

export const placeTexts = {
  title: { zh: '运行环境', en: 'Run environment' },
  named: { zh: '运行环境：{label}', en: 'Run environment: {label}' },
  namedOffline: {
    zh: '运行环境：{label}（{offline}）',
    en: 'Run environment: {label} ({offline})',
  },
  note: { zh: '{n}。', en: '{n}.' },
  cloudServer: { zh: '云主机', en: 'Cloud server' },
  yourDevice: { zh: '你的设备', en: 'Your device' },
  thisDevice: { zh: '这台设备', en: 'This device' },
  onDevice: { zh: '在你的设备上执行', en: 'Run on your device' },
  runLocally: { zh: '本机运行', en: 'Run locally' },
  local: { zh: '本机', en: 'Local' },
  localNamed: { zh: '本机 · {name}', en: 'Local · {name}' },
  thisComputer: { zh: '这台电脑', en: 'This computer' },
  withPlus: { zh: '升级到 Plus 后可用', en: 'Available with Plus' },
  log: { zh: '执行记录', en: 'Execution log' },
  manage: { zh: '机器与授权', en: 'Machines & access' },

  // Why a place can't be chosen
  deviceRemoved: { zh: '设备已移除', en: 'Device removed' },
  chooseOther: {
    zh: '设备已移除，请选择其他环境',
    en: 'Device removed. Choose another environment',
  },
  deviceOffline: { zh: '设备离线', en: 'Device offline' },
  execDisabled: { zh: '未允许执行', en: 'Execution disabled' },
  notOnDevice: { zh: '这个项目不在此设备上', en: 'This project is not on this device' },
  localOnly: {
    zh: '这个项目只在本机，请选它所在的设备',
    en: 'This project is only on this computer. Choose the device it’s on',
  },
  useThatApp: { zh: '请在这台设备的客户端使用', en: 'Use the app on this device' },
} satisfies Record<string, TextPair>;

/** How much of a device tasks may reach. */
export const execScopeTexts = {
  project: { zh: '仅项目目录', en: 'Project folders' },
  custom: { zh: '指定目录', en: 'Selected folders' },
  global: { zh: '整台电脑', en: 'Entire computer' },
} satisfies Record<NonNullable<MachinePolicy['exec_scope']>, TextPair>;

const caps: Readonly<Record<string, TextPair>> = {
  default: { zh: '请求批准', en: 'Ask for approval' },
  auto: { zh: '替我批准', en: 'Approve for me' },
  full: { zh: '完全访问', en: 'Full access' },
};

const PLATFORMS: Readonly<Record<string, string>> = {
  macos: 'macOS',
  linux: 'Linux',
  windows: 'Windows',
};

/** A device has its name. The cloud server is named the same everywhere. */
export function machineDisplayName(machine: Machine): TextPair {
  return isCloudVm(machine) ? placeTexts.cloudServer : plain(machine.name);
}

/** What a device lets tasks do. Without a policy, and for the cloud server: its system. */
export function machineDetailText(machine: Machine, policy?: MachinePolicy): TextPair {
  const { exec_scope, permission_cap } = policy ?? {};
  const access = [lookUp(execScopeTexts, exec_scope), lookUp(caps, permission_cap ?? undefined)];
  const known = access.filter((text) => text !== undefined);
  if (!isCloudVm(machine) && known.length > 0) return joinTexts(known);

  const { os_name, os_version, platform, client_version } = machine;
  const system = [os_name?.trim(), os_version?.trim()].filter(Boolean).join(' ');
  const name = platform && (lookUp(PLATFORMS, platform) ?? platform);
  return plain(system || [name, client_version].filter(Boolean).join(' · '));
}

/** What the cloud server is, and the plan that it comes with as far as that is known. */
export function cloudDetailText(
  machine: Machine | undefined,
  isReady: boolean | undefined,
): TextPair {
  if (isReady === false) return placeTexts.withPlus;
  const { os_name, os_version } = machine ?? {};
  const system = [os_name?.trim(), os_version?.trim()].filter(Boolean).join(' ');
  return plain([system, isReady && 'Plus'].filter(Boolean).join(' · '));
}

/** Why no task can work on the machine now, whatever the task. */
export function machineUnavailableText(
  machine: Machine | undefined,
  policy?: MachinePolicy,
): TextPair | undefined {
  if (!machine) return placeTexts.chooseOther;
  if (machine.status !== 'online') return placeTexts.deviceOffline;
  const isOff = machine.exec_enabled === false || policy?.exec_enabled === false;
  return isOff ? placeTexts.execDisabled : undefined;
}

export interface TaskNeeds {
  harness: string | undefined;
  /** Whether the cloud server lets this agent work on devices, as far as that is known. */
  localExec: boolean | undefined;
  /** The device of a project that lives on one computer. */
  localDeviceId: string | undefined;
  /** The project's own device may be chosen while it is offline: it will come back. */
  isOfflineOk: boolean;
  /** The machines that hold the project, once they are known. */
  replicas: ReadonlySet<string> | undefined;
}

/** Why the task can't work on the machine. */
export function machineBlockText(
  machine: Machine | undefined,
  policy: MachinePolicy | undefined,
  { harness, localExec, localDeviceId, isOfflineOk, replicas }: TaskNeeds,
): TextPair | undefined {
  const isAway = machine?.status === 'offline' || machine?.status === 'retained';
  const counted = machine && isAway && isOfflineOk ? { ...machine, status: 'online' } : machine;
  const unavailable = machineUnavailableText(counted, policy);
  if (unavailable || !machine) return unavailable;
  const isThere = replicas
    ? replicas.has(machine.machine_id)
    : !localDeviceId || machine.device_id === localDeviceId;
  return isThere ? harnessExecText(harness, localExec) : placeTexts.notOnDevice;
}

/** What the page of a new task has against a place, in words. */
export function runHostReasonText(reason: string | null): TextPair | undefined {
  switch (reason) {
    case 'project_local_only':
      return placeTexts.localOnly;
    case 'not_on_device':
      return placeTexts.notOnDevice;
    case 'harness_unsupported':
      return harnessLacksExecText;
    case 'offline':
      return placeTexts.deviceOffline;
    case 'exec_disabled':
      return placeTexts.execDisabled;
    case 'removed':
      return placeTexts.chooseOther;
    case 'no_local':
      return placeTexts.useThatApp;
    default:
      return undefined;
  }
}

export function joinTexts(parts: readonly TextPair[]): TextPair {
  const join = (language: 'zh' | 'en') =>
    parts
      .map((part) => part[language])
      .filter(Boolean)
      .join(' · ');
  return { zh: join('zh'), en: join('en') };
}

/** The same in both languages. */
export const plain = (text: string): TextPair => ({ zh: text, en: text });
