import type { Subscribe } from './ports.ts';

/** Folders of this computer that are kept in step with their project in the cloud. */
export interface SyncPort {
  folders: () => Promise<SyncFolder[]>;
  /** Null when the user chose no folder. */
  authorizeFolder: (request: {
    projectId: string;
    origin?: SyncOrigin;
  }) => Promise<Record<string, unknown> | null>;
  pause: (syncFolderId: string, paused: boolean) => Promise<Record<string, unknown>>;
  unauthorize: (syncFolderId: string) => Promise<void>;
  /** The folder's open conflicts. */
  conflicts: (syncFolderId: string) => Promise<SyncConflict[]>;
  conflictDiff: (conflictId: string) => Promise<ConflictDiff>;
  resolveConflict: (conflictId: string, choice: ConflictChoice) => Promise<SyncConflict>;
  /** Asks for fresh live states; they arrive as events. */
  refresh: () => void;
  onEvent: Subscribe<SyncEvent>;
}

/** What a folder is asked for. */
export type SyncOrigin = 'local_run' | 'handoff' | 'attach_cloud' | 'settings';
export type ConflictChoice = 'keep_local' | 'keep_cloud' | 'keep_both' | 'ai_merge';
export type SyncDirection = 'push' | 'pull';
export type SyncLiveState = 'offline' | 'connecting' | 'syncing' | 'synced' | 'paused' | 'error';

/** A folder as the local execution program lists it. */
export interface SyncFolder {
  syncFolderId: string;
  projectId: string;
  displayName?: string;
  localLabel?: string;
  status?: string;
  pauseReason?: string;
  openConflicts?: number;
  lastSyncedAt?: string | null;
  live?: SyncLive;
}

export interface SyncLive {
  state: SyncLiveState;
  since: string;
  reason: string | null;
  lastSyncedAt: string | null;
}

/** A file that changed on both sides. One side keeps its name, the other became a copy. */
export interface SyncConflict {
  conflictId: string;
  syncFolderId: string;
  projectId: string;
  path: string;
  copyPath: string;
  copySide: 'local' | 'cloud';
  isBinary: boolean;
  status: 'open' | 'resolving' | 'resolved';
  createdAt: string;
}

export interface ConflictDiff {
  conflictId: string;
  path: string;
  copyPath: string;
  isBinary: boolean;
  local: ConflictSide;
  /** Null while the cloud's copy isn't here. */
  cloud: ConflictSide | null;
  cloudUnavailable: boolean;
}

export interface ConflictSide {
  exists: boolean;
  isBinary: boolean;
  size: number;
  truncated: boolean;
  text: string | null;
}

export type SyncEvent =
  | {
      kind: 'state';
      syncFolderId: string;
      projectId: string;
      state: SyncLiveState;
      since: string;
      reason: string | null;
    }
  | {
      kind: 'activity';
      syncFolderId: string;
      direction: SyncDirection;
      files: number;
      bytes: number;
    }
  | { kind: 'conflict'; syncFolderId: string | null; sessionId: string | null; path: string }
  | {
      kind: 'progress';
      sessionId: string;
      direction: SyncDirection;
      filesDone: number;
      filesTotal: number;
    }
  | { kind: 'done'; sessionId: string; direction: SyncDirection; conflicts: number }
  | {
      kind: 'failed';
      sessionId: string;
      direction: SyncDirection;
      code: string;
      reason: string | null;
    };
