/** A machine on which agents can work: the cloud server, or one of the user's devices. */
export interface Machine {
  machine_id: string;
  /** Absent for the cloud server. */
  device_id?: string;
  kind: 'cloud_vm' | 'desktop' | 'server' | 'mobile' | 'appliance' | (string & {});
  name: string;
  status: 'online' | 'offline' | 'retained' | 'revoked' | (string & {});
  last_seen_at?: string;
  /** Set once the machine was removed. */
  revoked_at?: string;
  os_name?: string;
  os_version?: string;
  platform?: 'macos' | 'linux' | 'windows' | (string & {});
  client_version?: string;
  /** False when its owner turned execution off. */
  exec_enabled?: boolean;
  /** `exec` when it can run tools, `project_scan` when it can look for projects. */
  capabilities?: string[];
}

export interface ListMachinesResponse {
  machines?: Machine[];
}

/** What cloud agents may do on a machine. A change carries only the fields that it sets. */
export interface MachinePolicy {
  /** Named in answers alone. */
  machine_id?: string;
  exec_enabled?: boolean;
  /** Where tools may work: anywhere, in the projects' folders, or in `exec_roots`. */
  exec_scope?: 'global' | 'project' | 'custom';
  /** Absolute paths, or such that begin with "~/". */
  exec_roots?: string[];
  /** What happens when a tool wants to reach keys, keychains or system settings. */
  sensitive_paths_mode?: 'confirm' | 'deny' | 'allow';
  permission_cap?: PermissionCap | null;
  /** Which of the workspace's secrets the machine may receive. */
  secret_allowlist_mode?: 'all' | 'list';
  secret_allowlist?: string[];
  /** Variables of its tasks, by name. A value may refer to another one as `${NAME}`. */
  env_overrides?: Record<string, string>;
  updated_at?: string;
}

/** The most that a task on a machine may do without asking. `default` asks each time. */
export type PermissionCap = 'full' | 'auto' | 'default';

/** What a machine did for a cloud agent. */
export interface ExecRecord {
  record_id: string;
  op: string;
  /** A command line or a path. */
  summary?: string;
  /** `running`, or how it ended. */
  result: 'running' | 'timeout' | 'failed' | 'cancelled' | 'interrupted' | 'denied' | (string & {});
  started_at?: string;
  ended_at?: string;
}

export interface ListExecRecordsResponse {
  items: ExecRecord[];
  next_cursor?: string;
  status?: { background_processes?: number };
}

/** A look for projects on a machine's disk, and what came of it. */
export interface ProjectScan {
  scan_id: string;
  status: 'pending' | 'completed' | 'expired' | 'failed' | (string & {});
  error_reason?: 'scan_failed' | 'unsupported' | 'machine_offline' | 'no_response' | (string & {});
  /** The machine's own words, for `scan_failed`. */
  error_message?: string;
  /** Once it has completed. */
  projects?: ScannedProject[];
}

export interface ScannedProject {
  name: string;
  /** Its folder on the machine, by which it is told from the others. */
  path: string;
  /** Set when the workspace has it already. */
  imported_project_id?: string;
  /** The agents that have worked in it. */
  harnesses?: string[];
}
