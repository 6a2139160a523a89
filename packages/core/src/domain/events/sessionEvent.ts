import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { Attachment, PersistedEvent, ToolPayload } from '@qd/contracts/events.ts';
import type {
  ModelRef,
  PlanEntry,
  ScheduleDraft,
  StepRecord,
  TurnSource,
} from '../fold/timelineItem.ts';

/**
 * A stored event as the timeline reads it. Any payload may be missing, and any field of one: an
 * agent's program of another version may have written it.
 */
export type SessionEvent =
  | EventOf<'message', MessagePayload>
  | EventOf<'thinking', ThinkingPayload>
  | EventOf<'tool', ToolPayload>
  | EventOf<'step', StepRecord>
  | EventOf<'plan', PlanPayload>
  | EventOf<'approval', ApprovalPayload>
  | EventOf<'status', StatusPayload>
  | EventOf<'error', ErrorPayload>;

interface EventOf<Type extends string, Payload> extends PersistedEvent<Payload | undefined> {
  type: Type;
}

export interface MessagePayload {
  role?: string;
  text?: string;
  message_id?: string;
  clientMsgId?: string;
  turn?: number;
  parent_tool_use_id?: string;
  attachments?: Attachment[];
  /** What made the service send the message in the user's name. */
  trigger?: string;
  timer?: { name?: string };
  auto_resume?: unknown;
  delivery_state?: string;
}

export interface ThinkingPayload {
  message_id?: string;
  text?: string;
  summary_only?: boolean;
  duration_ms?: number;
  parent_tool_use_id?: string;
}

export interface PlanPayload {
  plan_id?: string;
  items?: PlanEntry[];
  explanation?: string;
  source_tool_call_id?: string;
  parent_tool_use_id?: string;
}

export interface ErrorPayload {
  code?: string;
  message?: string;
}

export interface StatusPayload {
  status?: string;
  reason?: string;

  turn?: number;
  usage?: unknown;
  /** How much of the model's context the chat takes. */
  context_tokens?: number;
  git_branch?: string;
  timing?: { duration_ms?: number };
  sources?: TurnSource[];

  approval_id?: string;
  decision?: string;
  approval_scope?: string;
  answered_by?: string;

  schedule_draft?: ScheduleDraft;
  schedule_updated?: { task_id: string };
  schedule_deleted?: { task_id: string };
  timer_event?: TimerEventSummary;

  regroup?: RegroupPayload;
  superseded?: { from_seq: number; new_seq: number; count: number };
  egress_guard?: EgressRecord;
  desktop_control?: { duration_seconds?: number };
  model_switch?: ModelSwitchRecord;
  plan_gate?: PlanGateRecord;
}

export interface TimerEventSummary {
  task_id: string;
  action: string;
  name?: string;
  reason?: string;
  expires_at?: string;
}

/** The groups are project ids, or "none". */
export interface RegroupPayload {
  kind: string;
  from_group?: string;
  to_group?: string;
  run_project_id?: string;
  undo_of_seq?: number;
}

export interface EgressRecord {
  kind: string;
  reason?: string;
  scope?: string;
  targets?: EgressTarget[];
  more?: number;
}

export interface EgressTarget {
  addr: string;
  port: number;
  label: string;
  count: number;
  model_base_url?: unknown;
}

export interface ModelSwitchRecord {
  reason?: string;
  from?: ModelRef;
  to: ModelRef;
  compacted?: boolean;
  compact_result?: string;
}

/** A message that the service holds until the user has the paid plan, or what became of it. */
export interface PlanGateRecord {
  state?: string;
  clientMsgId?: string;
  client_msg_ids?: string[];
  seq?: number;
}
