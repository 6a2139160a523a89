/*
 * Turns a machine record into what the settings show of it: icon, status, summary, and its place
 * in the list. The text functions return both languages and leave the choice to the caller, and
 * the current time is passed in, so results depend on the arguments alone. Grouping ranks records
 * by when they were last seen and returns every input record once, either as a head or among a
 * head's older records. New names are checked here too, before they are sent anywhere.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { timeAgo } from '#app/sessions/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import type { IconName } from '#kit/ui/index.ts';
import { joinTexts, placeTexts, plain } from '../placeTexts.ts';

// What the settings say of a machine.

const texts = {
  online: { zh: '在线', en: 'Online' },
  offlineSince: { zh: '离线 · {ago}', en: 'Offline · {ago}' },
  retained: { zh: '停机保留', en: 'Stopped (retained)' },
  removed: { zh: '已移除', en: 'Removed' },
  nameMissing: { zh: '请输入名称', en: 'Enter a name' },
  nameTooLong: { zh: '名称最多 {n} 个字符', en: 'Names can be up to {n} characters' },
} satisfies Record<string, TextPair>;

const SERVER: TextPair = { zh: '服务器', en: 'Server' };
const kinds: Readonly<Record<string, TextPair>> = {
  cloud_vm: placeTexts.cloudServer,
  desktop: { zh: '电脑', en: 'Computer' },
  server: SERVER,
  mobile: { zh: '手机', en: 'Phone' },
  appliance: { zh: '设备', en: 'Device' },
};

const PLATFORMS: Readonly<Record<string, string>> = {
  macos: 'macOS',
  linux: 'Linux',
  windows: 'Windows',
};

export function machineKindIcon({ kind }: Machine): IconName {
  if (kind === 'cloud_vm') return 'cloud';
  return kind === 'desktop' ? 'computer' : 'terminal';
}

export function machineStatusText({ status, last_seen_at }: Machine, nowMs: number): TextPair {
  switch (status) {
    case 'online':
      return texts.online;
    case 'offline': {
      const ago = timeAgo(last_seen_at, nowMs);
      // Without a usable last-seen time the text is plain "Offline", not a separator with nothing
      // after it.
      return ago.en ? formatPair(texts.offlineSince, { ago }) : commonWords.offline;
    }
    case 'retained':
      return texts.retained;
    default:
      return texts.removed;
  }
}

/** Its system and app or, where they aren't known, what kind of machine it is. */
export function machineSummaryText(machine: Machine): TextPair {
  const { kind, os_name, os_version, platform, client_version } = machine;
  const [name, version, client] = [os_name, os_version, client_version].map((text) => text?.trim());
  // The platform alone doesn't get in here: a record with only platform "linux" is described by
  // its kind. With a client version as well it becomes "Linux · 0.1.12".
  if (name || version || client) {
    const system = [name, version].filter(Boolean).join(' ');
    const known = system || (lookUp(PLATFORMS, platform) ?? platform ?? '');
    return joinTexts([plain(known), plain(client ?? '')]);
  }
  return lookUp(kinds, kind) ?? SERVER;
}

export interface MachineGroup<Record extends Machine = Machine> {
  head: Record;
  /** What the head was before it was set up anew. */
  older: readonly Record[];
}

/** Devices that were registered again and again show once, with their older records behind them. */
export function groupMachineRecords<Record extends Machine>(
  machines: readonly Record[],
  isCurrent: (machine: Record) => boolean,
): readonly MachineGroup<Record>[] {
  // Other kinds are keyed by their id, so two phones of the same name stay two rows.
  const canRepeat = ({ kind }: Machine) => kind === 'desktop' || kind === 'server';
  const twins = Map.groupBy(machines, (machine) =>
    canRepeat(machine) ? `${machine.kind} ${machine.name.trim()}` : machine.machine_id,
  );
  const olderOf = new Map<Record, readonly Record[]>();
  const folded = new Set<Record>();
  for (const group of twins.values()) {
    // The current machine leads even if another was seen later. Two online records compare as NaN,
    // which sorting takes for equal, so the earlier one in the list wins. Groups have at least one
    // member, so the first element exists.
    const head = group.find(isCurrent) ?? group.toSorted((a, b) => seenAt(b) - seenAt(a))[0]!;
    // Only offline records fold. An online, retained or revoked namesake keeps a row of its own.
    const older = group.filter((machine) => machine !== head && machine.status === 'offline');
    olderOf.set(head, older);
    for (const machine of older) folded.add(machine);
  }
  // Filtering the original list keeps its order: each head stays at its own position, not at that
  // of its first twin.
  return machines
    .filter((machine) => !folded.has(machine))
    .map((head) => ({ head, older: olderOf.get(head) ?? [] }));
}

function seenAt({ status, last_seen_at }: Machine): number {
  return status === 'online' ? Infinity : (parseTimeMs(last_seen_at) ?? 0);
}

const MAX_NAME = 64;

/** What is wrong with a machine's new name. */
export function machineNameProblem(name: string): TextPair | undefined {
  if (!name.trim()) return texts.nameMissing;
  // Counts code points, not UTF-16 units, so an emoji such as 😀 counts once where length would say
  // two. Exactly 64 is accepted.
  const isTooLong = Array.from(name.trim()).length > MAX_NAME;
  return isTooLong ? formatPair(texts.nameTooLong, { n: MAX_NAME }) : undefined;
}
