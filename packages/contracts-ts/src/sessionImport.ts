/** A session of another tool, or a session package, on its way into the user's chats. */
export interface SessionImport {
  import_id: string;
  status?: 'pending_upload' | 'processing' | 'succeeded' | 'failed' | (string & {});
  /** Where the file is put. Named at the creation alone. */
  upload_url?: string;
  /** The new chat, once it has succeeded. */
  session_id?: string;
  message_count?: number;
  error?: {
    message?: string;
    /** `session_id`: the chat that an earlier import of the same session made. */
    details?: { reason?: SessionImportErrorReason | (string & {}); session_id?: string };
  };
}

export type SessionImportErrorReason =
  | 'too_large'
  | 'cshare_corrupt'
  | 'unsupported_version'
  | 'unsupported_source'
  | 'unsupported_format'
  | 'size_mismatch'
  | 'sha256_mismatch'
  | 'already_imported'
  | 'not_uploaded'
  | 'project_not_on_cloud'
  | 'redact_failed'
  | 'interrupted'
  | 'busy';

export interface CreateSessionImportRequest {
  format: 'cshare' | 'claude_jsonl';
  /** The tool whose records they are. */
  source?: 'claude_code_local' | (string & {});
  byte_size: number;
  /** In lower-case hex. */
  sha256: string;
  original_session_id?: string;
  project_id?: string;
}

export interface LookupSessionImportsRequest {
  origin: 'claude_code' | 'codex';
  /** At most 500. */
  original_session_ids: string[];
}

export interface LookupSessionImportsResponse {
  /** Those that were imported before, and the chats that came of it. */
  items?: { original_session_id: string; session_id: string }[];
}

export interface ListImportOriginsResponse {
  /** Absent when there is no limit. */
  remaining_today?: number;
  daily_limit?: number;
}

/**
 * What `manifest.json` tells in a session package. The archive also holds `events.jsonl`: the events
 * of the session's log, one a line.
 */
export interface SessionPackageManifest {
  version: 1;
  /** The tool in which the session took place. */
  source: 'tolvenar' | 'claude_code' | 'codex';
  /** Its id there. */
  session_id: string;
  title?: string;
  harness?: string;
  model?: string;
  created_at?: string;
  last_active_at?: string;
  counts?: { messages: number };
}
