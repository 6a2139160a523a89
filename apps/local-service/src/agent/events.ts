import type { AnswerApprovalRequest, ApprovalPayload } from '@qd/contracts/approval.ts';
import type {
  Attachment,
  ToolPayload,
  TurnEndReasons,
  TurnEndStatus,
} from '@qd/contracts/events.ts';

/** The events that a session's log may hold, with their payloads. */
export interface EventPayloads {
  message: MessagePayload;
  thinking: ThinkingPayload;
  tool: ToolPayload;
  step: StepPayload;
  plan: PlanPayload;
  approval: ApprovalPayload;
  error: { code?: string; message?: string };
  status: StatusPayload;
}

export type EventType = keyof EventPayloads;

export interface MessagePayload {
  role: 'user' | 'assistant' | 'system';
  text: string;
  turn?: number;
  /** Of an answer: the streamed pieces carry the same id. */
  message_id?: string;
  /** Of a user message: the id under which the client sent it. */
  clientMsgId?: string;
  attachments?: Attachment[];
  parent_tool_use_id?: string;
  delivery_state?: 'awaiting_plan';
  /** What posted a user message in the user's place. */
  trigger?: 'timer' | 'subagents';
  timer?: { name: string };
  auto_resume?: true;
}

export interface ThinkingPayload {
  message_id?: string;
  text: string;
  duration_ms: number;
  summary_only?: true;
  parent_tool_use_id?: string;
  turn?: number;
}

export interface StepPayload {
  step_id: string;
  title: string;
  title_source?: 'tool_summary';
  status: 'running' | 'completed' | 'failed';
  result_text?: string;
  added?: number;
  removed?: number;
}

export interface PlanPayload {
  plan_id: string;
  items: {
    id: string;
    title: string;
    active_title?: string;
    status: 'pending' | 'in_progress' | 'completed' | 'failed' | 'skipped';
    detail?: string;
  }[];
  explanation?: string;
  source_tool_call_id?: string;
  parent_tool_use_id?: string;
}

export type Decision = AnswerApprovalRequest['decision'];

/** A model with the source that it runs on; `gid` is the subscription account or the key. */
export interface ModelRef {
  model: string;
  src: 'gateway_issued' | 'user_api_key' | 'user_subscription';
  gid?: string;
}

export type StatusPayload =
  | { status: 'turn_started'; turn?: number }
  | {
      status: 'turn_completed';
      turn?: number;
      usage?: { input_tokens: number; output_tokens: number };
      git_branch?: string;
      timing?: { duration_ms: number };
      sources?: { kind: 'file' | 'web'; url: string; title: string }[];
      context_tokens?: number;
    }
  | {
      status: 'turn_stopped';
      turn?: number;
      reason?: TurnEndReasons['turn_stopped'];
    }
  | {
      status: 'run_interrupted';
      turn?: number;
      reason?: TurnEndReasons['run_interrupted'];
    }
  | { status: 'run_failed'; turn?: number }
  | {
      status: 'approval_resolved';
      approval_id: string;
      decision: Decision;
      approval_scope?: 'session';
      /** A user's id, or who decided in the user's place. */
      answered_by: 'runner' | 'system' | 'local' | (string & {});
    }
  | {
      status: 'messages_superseded';
      superseded: { from_seq: number; new_seq: number; count: number };
    }
  | {
      status: 'model_switched';
      model_switch: {
        reason?: 'user' | 'auto_fallback' | 'auto_fallback_restore';
        from: ModelRef;
        to: ModelRef;
        compacted?: boolean;
        compact_result?: 'context_too_large' | 'skipped';
      };
    }
  | {
      status: 'session_regrouped';
      regroup: {
        kind: 'moved_run' | 'returned' | 'to_recent' | 'filed';
        from_group: string;
        to_group: string;
        /** The project whose folder the session goes on working in, or "none". */
        run_project_id: string;
        undo_of_seq?: number;
      };
    }
  | {
      status: 'plan_gate';
      plan_gate: {
        state: 'open' | 'cleared';
        clientMsgId?: string;
        client_msg_ids?: string[];
        seq?: number;
      };
    }
  | {
      status: 'schedule_draft';
      schedule_draft: {
        task_id: string;
        project_id?: string;
        name: string;
        kind: 'agent' | 'script';
        cron: string;
        timezone: string;
        expires_at?: string;
        prompt_preview?: string;
        argv?: string[];
      };
    }
  | { status: 'schedule_updated'; schedule_updated: { task_id: string; name?: string } }
  | { status: 'schedule_deleted'; schedule_deleted: { task_id: string; name?: string } }
  | { status: 'timer_event'; timer_event: TimerEvent }
  | {
      status: 'egress_guard';
      egress_guard: {
        kind: 'not_applied' | 'blocked';
        reason?: string;
        scope?: 'machine';
        targets?: {
          addr: string;
          port: number;
          label: 'metadata' | 'private' | 'cgnat' | 'link_local' | 'platform';
          count: number;
          model_base_url?: string;
        }[];
        more?: number;
      };
    }
  | { status: 'desktop_control_ended'; desktop_control: { duration_seconds: number } }
  | { status: 'local_exec_reconnected' | 'harness_ready' | 'flushed' }
  /** A newer service's status: clients must pass over it. */
  | { status: 'workspace_warmed' };

export interface TimerEvent {
  task_id: string;
  action:
    | 'created'
    | 'updated'
    | 'renewed'
    | 'deleted'
    | 'skipped'
    | 'expiring'
    | 'expired'
    | 'cancelled'
    | 'failed'
    | 'moved';
  name: string;
  reason?: string;
  expires_at?: string;
}

const TURN_ENDS = {
  turn_completed: true,
  turn_stopped: true,
  run_interrupted: true,
  run_failed: true,
} satisfies Record<TurnEndStatus, true>;

export type TurnEnd = Extract<StatusPayload, { status: TurnEndStatus }>;

export function endsTurn(payload: StatusPayload): payload is TurnEnd {
  return Object.hasOwn(TURN_ENDS, payload.status);
}
