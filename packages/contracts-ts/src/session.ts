import type { EffortLevel, PageRequest } from './common.ts';
import type { PermissionMode } from './config.ts';
import type { TurnOutcome } from './events.ts';
import type { PermissionCap } from './machine.ts';
import type { CredentialFields } from './modelSwitch.ts';

const SESSION_STATES = [
  'queued',
  'starting',
  'running',
  'waiting',
  'idle',
  'suspended',
  'paused',
  'remote',
  'archived',
  'deleted',
] as const;
export type SessionState = (typeof SESSION_STATES)[number];

/** A session as the service reports it. Only its id and state are always there. */
export interface Session {
  session_id: string;
  state: SessionState;
  revision?: number;
  control_epoch?: number;
  /** Empty or absent for a chat outside any project, which has `standalone` instead. */
  project_id?: string;
  standalone?: boolean;
  workspace_id?: string;
  /** A user's id. */
  created_by?: string;
  title?: string;
  title_pending?: boolean;
  created_at?: string;
  updated_at?: string;
  last_activity_at?: string;
  last_turn_at?: string;
  last_seq?: number;
  turn_count?: number;
  last_turn_outcome?: TurnOutcome;

  harness?: string;
  model?: string;
  /** What the agent calls it, where nobody has chosen one. */
  harness_model?: string;
  reasoning_effort?: string;
  credential_source?: string;
  subscription_provider?: string;
  source_ref?: string;
  source_fallback?: { exhausted?: boolean; tried?: unknown[] };
  permission_mode?: string;
  /** The most that the machine of its tools lets it do without asking. */
  permission_cap?: PermissionCap;
  /** The mode on this computer, where it differs from the chat's. */
  local_permission_mode?: PermissionMode;
  ultracode?: boolean;
  context_tokens?: number;

  pause_reason?: string;
  pause_detail?: {
    subscription_account_id?: string;
    subscription_provider?: string;
    window?: string;
    resets_at?: string;
  };
  suspend_reason?: string;
  auto_resume_on_reconnect?: boolean;
  /** The name of the computer on which the user has ended the session's work there. */
  disconnected_on?: string;

  run_location?: string;
  control_side?: string;
  control_device_id?: string;
  exec_device_id?: string;
  exec_machine_id?: string;
  runner_machine_id?: string;
  tool_exec_site?: string;
  local_origin?: unknown;
  cloud_attach?: unknown;

  pinned?: boolean;
  origin?: string;
  surface?: string;
  kind?: string;
  spawned?: boolean;
  parent_session_id?: string;
  background_subagents?: number;
  fork_supported?: boolean;
  fork_point_seq?: number;
  /** The last event copied from the session that this one was forked from. */
  fork_last_seq?: number;
  client_request_id?: string;

  git_branch?: string;
  git_ahead?: number;
  pull_request?: { url: string; number: number };
}

/** What is left out is as the user has it by default. */
export interface CreateSessionRequest extends Partial<CredentialFields> {
  /** Absent for a chat outside any project. */
  project_id?: string;
  harness?: string;
  model?: string;
  reasoning_effort?: EffortLevel;
  permission_mode?: PermissionMode;
  /** The user has agreed to the mode `full`. */
  confirm_full_access?: boolean;
  ultracode?: boolean;
  run_location?: 'cloud' | 'local';
  /** The machine on which the tools work. */
  exec_machine_id?: string;
  /** Ids of the project's sources that it works with. */
  sources?: string[];
}

/** All filters of a list of sessions must hold. */
export interface ListRecentSessionsRequest {
  workspace_id?: string;
  project_id?: string;
  standalone?: boolean;
  state?: SessionState;
  include_archived?: boolean;
  updated_after?: string;
  /** What the title has to contain. */
  q?: string;
  page?: PageRequest;
}

/** The answer of `session.ListSessions` and `session.ListRecentSessions`. */
export interface ListSessionsResponse {
  sessions?: Session[];
  page?: { next_cursor?: string };
}

/** Something that a session's agent read: a page, a file or an attachment. */
export interface SessionSource {
  kind: string;
  title: string;
  url?: string;
  attachment_id?: string;
  content_type?: string;
}

export interface ListSessionSourcesResponse {
  items: SessionSource[];
}

/** A chat as a file: the answer of `session.ExportSessionShare`. */
export interface SessionShare {
  download_url: string;
  filename: string;
}
