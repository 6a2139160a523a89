import type { MachinePolicy } from './machine.ts';
import type { InventoryRecord, McpServerSpec, Plugin } from './plugin.ts';

/**
 * What crosses the socket between a machine and the service: JSON objects in text messages. The
 * machine's program opens it with the user's token in the `authorization` header, and is online as
 * long as it stays open.
 *
 *   machine                       service
 *   hello ────────────────────────→
 *   ←──────────────────────── welcome
 *   link_open ────────────────────→      for each session whose tools run here
 *   ←──────────── link_opened, or link_closed with the reason
 *   ←─────────────────────────── call
 *   output, output, result ───────→      calls overlap
 *   ←──────────────────── result_kept
 *
 * When the socket closes, calls and background commands go on. The next socket begins with the same
 * frames, and `link_opened` names the calls whose results are missing: those are sent over it, so no
 * call is ever carried out twice.
 */
export const MACHINE_SOCKET_PATH = '/v1/machines/ws';

/** From the machine. */
export type MachineFrame =
  | { type: 'hello'; data: MachineHello }
  /** The whole policy, whenever it has changed. */
  | { type: 'policy'; data: MachinePolicy }
  /** The projects that have a folder there, whenever they have changed. */
  | { type: 'projects'; data: { project_ids: string[] } }
  /** The answer to `scan_projects`. It may come over a later connection. */
  | {
      type: 'projects_found';
      data: { scan_id: string } & (FoundProjects | { error: MachineError });
    }
  /** Sent again when the folders of an open link change. */
  | { type: 'link_open'; data: MachineLink }
  /** The user or the policy has ended it. */
  | { type: 'link_close'; data: { session_id: string; reason?: string } }
  /** What a running command has printed since the last such frame. */
  | { type: 'output'; data: { call_id: string; text: string } }
  /** Answered by `result_kept`. The machine keeps it until then. */
  | { type: 'result'; data: MachineResult }
  /** How many commands run on in the background, whenever that changes. */
  | { type: 'background'; data: { processes: number } }
  /**
   * A further folder of a project. Answered by `folder_added` with the same `request_id`, under which
   * it is added only once.
   */
  | { type: 'add_folder'; data: { request_id: string; project_id: string; name: string } }
  /** All that it reports of its skills, plugins and servers. Answered by `inventory_kept`. */
  | { type: 'inventory'; data: { request_id: string } & MachineInventory }
  /** Makes a reported item part of the workspace's library. Answered by `item_shared`. */
  | { type: 'share_item'; data: { request_id: string } & SharedItem }
  /** Answered by `pong`. A machine that hears nothing connects anew. */
  | { type: 'ping' };

/** From the service. */
export type MachineServiceFrame =
  | { type: 'welcome'; data: { machine_id: string; heartbeat_interval_ms: number } }
  /**
   * `calls` are those of the session that still wait for their results. One that the machine doesn't
   * know, since its program has ended meanwhile, was `interrupted`. It ends all others.
   */
  | { type: 'link_opened'; data: { session_id: string; calls: string[] } }
  | { type: 'link_closed'; data: { session_id: string; reason: LinkEndReason } }
  | { type: 'call'; data: MachineCall }
  | { type: 'result_kept'; data: { call_id: string } }
  /** The call ends with the result `cancelled`, unless it is through already. */
  | { type: 'cancel'; data: { call_id: string } }
  | { type: 'folder_added'; data: { request_id: string } & (AddedFolder | { error: MachineError }) }
  /**
   * The further folders that the user's projects have, after `welcome` and when one is taken out of its
   * project. Nothing may work any more in those that are missing.
   */
  | { type: 'folders'; data: { source_ids: string[] } }
  | {
      type: 'inventory_kept';
      data: { request_id: string } & (KeptInventory | { error: MachineError });
    }
  | { type: 'item_shared'; data: { request_id: string } & (SharedPlugin | { error: MachineError }) }
  /** The user looks for projects on the machine. Only those that can `project_scan` are asked. */
  | { type: 'scan_projects'; data: { scan_id: string } }
  | { type: 'pong' };

export interface MachineHello {
  /** As `sync.RegisterDevice` has answered it. */
  device_id: string;
  client_version: string;
  /** `exec` when it runs tools, `project_scan` when it looks for projects. */
  capabilities: string[];
  policy: MachinePolicy;
  /** Those that have a folder there. */
  project_ids: string[];
}

export interface MachineLink {
  session_id: string;
  /** The folders that tools work in. Relative paths and commands start in the first. */
  roots: string[];
}

/** `server_restart` passes by itself; after the others the machine waits for the user. */
export type LinkEndReason =
  | 'replaced'
  | 'server_restart'
  | 'revoked'
  | 'session_gone'
  | 'exec_site_changed'
  | 'need_subscription'
  | (string & {});

export interface AddedFolder {
  source_id: string;
  name?: string;
}

export interface FoundProjects {
  projects: FoundProject[];
}

/** A folder on the machine in which the user works. */
export interface FoundProject {
  name: string;
  /** Its real path. */
  path: string;
  /** The project that has this folder there already. */
  project_id?: string;
  /** The agents that have worked in it. */
  harnesses?: string[];
}

export interface MachineInventory {
  /** False: the user wants nothing reported, and `items` is empty. */
  sync_enabled: boolean;
  /** Those that the user has picked. */
  items: Omit<InventoryRecord, 'promoted_plugin_id'>[];
}

export interface KeptInventory {
  items: InventoryRecord[];
}

/** Holds no secret in clear: values of `mcp` refer to the workspace's secrets. */
export interface SharedItem {
  item_id: string;
  /** Of a server. */
  mcp?: McpServerSpec;
  /** Of a skill or plugin: its folder as a ZIP archive, in base64. At most 8 MiB before that. */
  files?: string;
  /** The workspace's secrets that it is given. The service knows them all, or refuses. */
  secrets?: string[];
}

export interface SharedPlugin {
  plugin: Plugin;
}

export interface MachineError {
  /**
   * In lower case. A refused call has "outside_scope" for a file outside the user's folders,
   * "sensitive_path" where the user didn't agree, or "not_linked" for a session without a link.
   */
  code: string;
  message: string;
}

interface Tool<Input, Output> {
  input: Input;
  output: Output;
}

/** What a machine does for an agent. Paths are absolute, or start from the link's first root. */
export interface MachineTools {
  /** `data` is in base64, `size` that of the whole file. */
  read: Tool<{ path: string; max_bytes?: number }, { data: string; size: number }>;
  /** Makes missing folders. `data` is in base64. */
  write: Tool<{ path: string; data: string }, { existed: boolean }>;
  ls: Tool<{ path: string }, { entries: MachineFolderEntry[] }>;
  /** `pattern` is a regular expression, case ignored. Hidden and ignored folders are left out. */
  grep: Tool<
    { pattern: string; path?: string; max_hits?: number },
    { hits: { path: string; line: number; text: string }[]; truncated?: boolean }
  >;
  /**
   * All that the command has started ends with it. In the background it answers at once, with a
   * `shell_id`. The user is asked about the sensitive places that it names, which may take a minute.
   */
  exec: Tool<
    { command: string; cwd?: string; timeout_ms?: number; background?: boolean },
    CommandOutput & { shell_id?: string }
  >;
  /** What a background command has printed since it was last asked. */
  bash_output: Tool<{ shell_id: string }, CommandOutput & { running: boolean }>;
  kill_shell: Tool<{ shell_id: string }, { killed: boolean }>;
}

export type MachineOp = keyof MachineTools;

export interface MachineFolderEntry {
  name: string;
  kind: 'file' | 'folder' | 'other';
  size?: number;
}

export interface CommandOutput {
  /** Both streams, in order. Cut in the middle when it is too long. */
  text: string;
  truncated?: boolean;
  /** Null while it runs, and when a signal has ended it. */
  exit_code: number | null;
}

export type MachineCall<Op extends MachineOp = MachineOp> = {
  [O in Op]: {
    call_id: string;
    session_id: string;
    op: O;
    input: MachineTools[O]['input'];
    /**
     * Of `exec`: the workspace's secrets that the machine's policy allows, by name. They are variables
     * of the command and go nowhere else; what it prints comes without their values.
     */
    secrets?: Readonly<Record<string, string>>;
  };
}[Op];

/** How a call ended. A command that ended with another code than 0 has `failed`, with its output. */
export interface MachineResult {
  call_id: string;
  status: 'succeeded' | 'failed' | 'timed_out' | 'cancelled' | 'interrupted' | 'denied';
  output?: MachineTools[MachineOp]['output'];
  error?: MachineError;
  duration_ms: number;
}
