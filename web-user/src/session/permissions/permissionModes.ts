import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import type { PermissionCap } from '@qd/contracts/machine.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { permissionLockTexts } from './permissionTexts.ts';

// From the mode that asks each time to the one that never does.

/** The highest mode that the owner of a machine lets tasks have there. None without a limit. */
export function permissionCapOf(
  cap: PermissionCap | null | undefined,
): Exclude<PermissionMode, 'full'> | undefined {
  if (cap === 'default') return 'ask';
  return cap === 'auto' ? cap : undefined;
}

export function clampPermissionMode(
  mode: PermissionMode,
  cap: PermissionMode | undefined,
): PermissionMode {
  const isAbove = cap && PERMISSION_MODES.indexOf(mode) > PERMISSION_MODES.indexOf(cap);
  return isAbove ? cap : mode;
}

/** A session that doesn't name its mode has its side's default. */
export function sessionPermissionMode({
  permission_mode,
  local_permission_mode,
  control_side,
}: Pick<Session, 'permission_mode' | 'local_permission_mode' | 'control_side'>): PermissionMode {
  const isLocal = control_side === 'local';
  // What the user allowed in the cloud doesn't come along to their computer.
  const own = isLocal ? (local_permission_mode ?? permission_mode) : permission_mode;
  return PERMISSION_MODES.find((known) => known === own) ?? (isLocal ? 'ask' : 'full');
}

/** Why the session's mode can't be changed, if so. */
export function permissionLockHint({
  origin,
  kind,
  state,
}: Pick<Session, 'origin' | 'kind' | 'state'>): TextPair | undefined {
  if (origin === 'assistant') return permissionLockTexts.assistant;
  if (kind === 'system_repair') return permissionLockTexts.repair;
  return state === 'archived' ? permissionLockTexts.archived : undefined;
}
