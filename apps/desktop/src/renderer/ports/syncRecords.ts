import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import type {
  ConflictDiff,
  ConflictSide,
  SyncConflict,
  SyncDirection,
  SyncEvent,
  SyncLive,
  SyncLiveState,
} from '@qd/core/platform/sync.ts';

// What the local execution program says of synchronised folders, in the interface's shapes. A field
// that is missing or malformed takes its default.

type Fields = Record<string, unknown>;

const LIVE_STATES: readonly SyncLiveState[] = [
  'offline',
  'connecting',
  'syncing',
  'synced',
  'paused',
  'error',
];

export function toSyncLive({ state, since, reason, last_synced_at }: Fields): SyncLive {
  return {
    state: toLiveState(state),
    since: textOrEmpty(since),
    reason: textOrNull(reason),
    lastSyncedAt: textOrNull(last_synced_at),
  };
}

/** Undefined for what no conflict can be told by. */
export function toSyncConflict(record: unknown): SyncConflict | undefined {
  if (!isRecord(record) || textOrEmpty(record.conflict_id) === '') return undefined;
  const { status } = record;
  return {
    conflictId: textOrEmpty(record.conflict_id),
    syncFolderId: textOrEmpty(record.sync_folder_id),
    projectId: textOrEmpty(record.project_id),
    path: textOrEmpty(record.path),
    copyPath: textOrEmpty(record.copy_path),
    copySide: record.copy_side === 'local' ? 'local' : 'cloud',
    isBinary: record.is_binary === true,
    status: status === 'resolving' || status === 'resolved' ? status : 'open',
    createdAt: textOrEmpty(record.created_at),
  };
}

export function toConflictDiff(record: Fields): ConflictDiff {
  return {
    conflictId: textOrEmpty(record.conflict_id),
    path: textOrEmpty(record.path),
    copyPath: textOrEmpty(record.copy_path),
    isBinary: record.is_binary === true,
    local: toConflictSide(isRecord(record.local) ? record.local : {}),
    cloud: isRecord(record.cloud) ? toConflictSide(record.cloud) : null,
    cloudUnavailable: record.cloud_unavailable === true,
  };
}

/** Undefined for kinds that are unknown here. */
export function toSyncEvent(data: unknown): SyncEvent | undefined {
  if (!isRecord(data)) return undefined;
  const syncFolderId = textOrEmpty(data.sync_folder_id);
  const sessionId = textOrEmpty(data.session_id);
  const direction = toDirection(data.direction);
  switch (data.kind) {
    case 'state':
      return {
        kind: 'state',
        syncFolderId,
        projectId: textOrEmpty(data.project_id),
        state: toLiveState(data.state),
        since: textOrEmpty(data.since),
        reason: textOrNull(data.reason),
      };
    case 'activity':
      return {
        kind: 'activity',
        syncFolderId,
        direction,
        files: numberOrZero(data.files),
        bytes: numberOrZero(data.bytes),
      };
    case 'conflict':
      return {
        kind: 'conflict',
        syncFolderId: textOrNull(data.sync_folder_id),
        sessionId: textOrNull(data.session_id),
        path: textOrEmpty(data.path),
      };
    case 'progress':
      return {
        kind: 'progress',
        sessionId,
        direction,
        filesDone: numberOrZero(data.files_done),
        filesTotal: numberOrZero(data.files_total),
      };
    case 'done':
      return { kind: 'done', sessionId, direction, conflicts: numberOrZero(data.conflicts) };
    case 'failed':
      return {
        kind: 'failed',
        sessionId,
        direction,
        code: textOrEmpty(data.code) || 'SYNC_FAILED',
        reason: textOrNull(data.reason),
      };
    default:
      return undefined;
  }
}

function toConflictSide({ exists, is_binary, size, truncated, text }: Fields): ConflictSide {
  return {
    exists: exists === true,
    isBinary: is_binary === true,
    size: numberOrZero(size),
    truncated: truncated === true,
    text: textOrNull(text),
  };
}

function toLiveState(state: unknown): SyncLiveState {
  return LIVE_STATES.find((known) => known === state) ?? 'offline';
}

function toDirection(direction: unknown): SyncDirection {
  return direction === 'pull' ? 'pull' : 'push';
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

function numberOrZero(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}
