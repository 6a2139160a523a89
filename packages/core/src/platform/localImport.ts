import type { ImportUploadResult, StagedImport } from '../ipc/records.ts';

/**
 * Sessions that agent tools left on this computer, on their way into the service. The page holds
 * only tokens: the redacted copies stay with the host.
 */
export interface LocalImportPort {
  scan: () => Promise<LocalSessionList>;
  /** Stages a Claude Code session. */
  prepare?: (sessionId: string) => Promise<StagedImport>;
  /** Stages a Codex session. */
  pack?: (sessionId: string) => Promise<StagedImport>;
  upload?: (
    token: string,
    options?: { originalSessionId?: string; projectId?: string },
  ) => Promise<ImportUploadResult>;
  discard?: (token: string) => Promise<void>;
  /** The digest of each folder, by which local projects are recognised, or null. */
  pathHashes?: (paths: string[]) => Promise<(string | null)[]>;
}

export interface LocalSessionList {
  /** The newest first. */
  sessions: LocalSession[];
  maxBytes: number;
  /** How many sessions the list leaves out. */
  internalCount?: number;
}

export interface LocalSession {
  id: string;
  source: 'claude_code' | 'codex';
  projectDir: string;
  originalSessionId: string;
  /** Epoch milliseconds. */
  modifiedAt: number;
  messageCount: number;
  byteSize: number;
  tooLarge: boolean;
  cwd?: string;
  title?: string;
  startedAt?: string;
  updatedAt?: string;
  model?: string;
}
