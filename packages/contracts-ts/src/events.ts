/** An event of a session's log, as the socket and the history pages deliver it. */
export interface PersistedEvent<Payload = unknown> {
  session_id: string;
  /** Position in the log: from 1, rising, with gaps where an edit replaced events. */
  seq: number;
  type: string;
  payload: Payload;
  created_at: string;
  run_id?: string;
  lease_epoch?: number;
  local_seq?: number;
  clientMsgId?: string;
  /** Only history carries these two: a message that replaced another, an event that was replaced. */
  edited_from_seq?: number;
  superseded_by_seq?: number;
}

/**
 * The status events that end a turn, and why each of them did. A newer service may have other reasons, so
 * whoever reads one is ready for any text.
 */
export interface TurnEndReasons {
  turn_completed: never;
  turn_stopped:
    | 'user_stopped'
    /** By a newer message, with which the work goes on. */
    | 'steered'
    /** Until the computer on which it runs is back. */
    | 'helper_offline'
    | 'machine_revoked'
    | 'runner_upgrade'
    | 'shutdown';
  run_interrupted:
    | 'runner_upgrade'
    | 'shutdown'
    | 'runner_restarted'
    | 'lost'
    | 'planned_offline'
    | 'start_failed';
  run_failed: never;
}
export type TurnEndStatus = keyof TurnEndReasons;

/** How a session's last turn ended. */
export type TurnOutcome = 'completed' | 'failed' | 'stopped' | 'interrupted';

export type SubagentState =
  | 'running'
  | 'completed'
  | 'failed'
  | 'stopped'
  | 'queued'
  | 'waiting'
  | (string & {});

export interface SubagentRecord {
  state?: SubagentState;
  /** Works on after the turn that started it has ended. */
  background?: boolean;
  description?: string;
  agent_type?: string;
  task_type?: string;
  workflow_name?: string;
  order?: number;
  brief?: string;
  model?: string;
  effort?: string;
  started_at?: string;
  ended_at?: string;
  duration_ms?: number;
  summary?: string;
  files?: { path: string; added?: number; removed?: number }[];
}

/** The payload of a tool event. Later events of a call may leave out `input` and `path`. */
export interface ToolPayload {
  tool_call_id: string;
  tool: string;
  phase?: 'started' | 'output' | 'finished' | 'failed';
  input?: unknown;
  output?: unknown;
  path?: string;
  step_id?: string;
  parent_tool_use_id?: string;
  exit_code?: number;
  /** Stopped together with its turn. */
  interrupted?: boolean;
  file_count?: number;
  mentions?: unknown;
  subagent?: SubagentRecord;
}

export interface Attachment {
  kind?: string;
  ref?: string;
  name?: string;
  size?: number;
  content_type?: string;
  derived_from?: string;
  annotations?: unknown;
  /** Of a picture that an agent made. */
  caption?: string;
  /** A local copy, while the service has none. */
  previewUrl?: string;
}

/** A user message that waits until the session can take it. */
export interface QueuedMessage {
  clientMsgId: string;
  session_id?: string;
  text?: string;
  attachments?: Attachment[];
  /** From 1. */
  position?: number;
  created_at?: string;
  /** `paused` when the message waits for the user to send it on. */
  state?: string;
  /** Set when a session timer sent the message. */
  timer?: { name?: string };
}
