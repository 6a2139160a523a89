/** A task that the service runs on a schedule: of a project, or a timer of one session. */
export interface ScheduleTask {
  task_id: string;
  /** Absent for a project's task. */
  scope?: 'project' | 'session';
  project_id?: string;
  /** The session that a timer posts into. */
  source_session_id?: string;
  name: string;
  kind: 'agent' | 'script';
  /** Set on a draft that an agent proposed. */
  status?: 'pending_confirm' | (string & {});
  created_via?: string;
  /** Five fields; absent for a task that runs once. */
  cron?: string;
  run_once_at?: string;
  timezone: string;
  enabled: boolean;
  next_run_at?: string;
  created_at?: string;
  expires_at?: string;
  consecutive_failures?: number;
  last_run?: ScheduleRun;
  spec: ScheduleSpec;
}

export interface ScheduleSpec {
  prompt?: string;
  /** The command of a script task. */
  argv?: string[];
  harness?: string;
  model?: string;
  reasoning_effort?: string;
  timeout_seconds?: number;
  notify_on?: ('completed' | 'failed')[];
  session_mode?: 'new_each_run' | 'continue';
  permission_mode?: string;
  on_busy?: 'skip' | 'queue';
  tool_exec_site?: string;
  runner_machine_id?: string;
  exec_machine_id?: string;
}

export interface ScheduleRun {
  run_id: string;
  status: 'queued' | 'running' | 'succeeded' | 'failed' | 'skipped' | 'cancelled';
  /** A reason code. */
  reason?: string;
  session_id?: string;
  created_at?: string;
}

/** Creates a task, or changes the one with `task_id`. */
export interface UpsertScheduleRequest {
  task_id?: string;
  scope?: 'project' | 'session';
  project_id?: string;
  source_session_id?: string;
  name: string;
  kind: 'agent' | 'script';
  cron?: string;
  run_once_at?: string;
  /** In place of `run_once_at`: how long from now a timer runs. */
  delay_seconds?: number;
  timezone: string;
  enabled?: boolean;
  /** Extends a session timer's expiry. */
  renew?: boolean;
  spec: ScheduleSpec;
}

export interface ListSchedulesRequest {
  project_id?: string;
  /** The timers of this session alone. */
  session_id?: string;
  /** Absent for both kinds. */
  scope?: 'project' | 'session';
  cursor?: string;
  limit?: number;
}

export interface ListSchedulesResponse {
  items: ScheduleTask[];
  /** `next_cursor` is absent on the last page. */
  page?: { next_cursor?: string };
}

export interface ScheduleTaskRef {
  task_id: string;
}

export interface ToggleScheduleRequest extends ScheduleTaskRef {
  enabled: boolean;
}

export interface ListScheduleRunsResponse {
  /** The newest first, in one page. */
  items: ScheduleRun[];
}
