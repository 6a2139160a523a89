import type { Machine } from '@qd/contracts/machine.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { IconName } from '#kit/ui/index.ts';
import { isCloudVm } from './machineRules.ts';
import { machineDisplayName, placeTexts as texts } from './placeTexts.ts';

/**
 * Where a task runs: all of it on this computer, or in the cloud. There its tools may work on one of
 * the user's devices.
 */
export type RunPlace = { mode: 'local' } | { mode: 'cloud'; machineId?: string };

/** Ids of the cloud server and of machines that nobody knows mean the cloud server itself. */
export function sameRunLocation(a: RunPlace, b: RunPlace, machines: readonly Machine[]): boolean {
  return a.mode === b.mode && deviceOf(a, machines) === deviceOf(b, machines);
}

/** The device on which a task's tools work. */
export function deviceOf(place: RunPlace, machines: readonly Machine[]): Machine | undefined {
  if (place.mode === 'local' || !place.machineId) return undefined;
  const machine = machines.find(({ machine_id }) => machine_id === place.machineId);
  return machine && !isCloudVm(machine) ? machine : undefined;
}

export function sessionRunLocation(session: Session): RunPlace {
  if (session.control_side === 'local') return { mode: 'local' };
  return {
    mode: 'cloud',
    machineId: (hasToolsElsewhere(session) && session.exec_machine_id) || undefined,
  };
}

/** The session's tools work on another machine than its agent. */
export function hasToolsElsewhere({
  exec_machine_id,
  runner_machine_id,
  tool_exec_site,
}: Session): boolean {
  return exec_machine_id && runner_machine_id
    ? exec_machine_id !== runner_machine_id
    : tool_exec_site === 'local_device';
}

/** A device has its name. Everything else is named the same everywhere. */
export function runLocationLabel(
  place: RunPlace,
  machines: readonly Machine[],
  localLabel: TextPair,
): TextPair {
  if (place.mode === 'local') return localLabel;
  const { machineId } = place;
  if (!machineId) return texts.cloudServer;
  if (machines.length === 0) return texts.yourDevice;
  const machine = machines.find(({ machine_id }) => machine_id === machineId);
  if (!machine) return texts.deviceRemoved;
  return machineDisplayName(machine);
}

/** In menus and buttons. A phone is a computer there. */
export function runPlaceIcon(place: RunPlace, machines: readonly Machine[]): IconName {
  if (place.mode === 'local') return 'computer';
  if (!place.machineId) return 'cloud';
  const kind = machines.find(({ machine_id }) => machine_id === place.machineId)?.kind;
  if (kind === 'cloud_vm') return 'cloud';
  return kind === 'server' ? 'terminal' : 'computer';
}
