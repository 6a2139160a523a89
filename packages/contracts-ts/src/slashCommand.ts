/** What a message can begin with to call a skill or an action of the agent. */
export interface SlashCommand {
  /** Without the slash. */
  name: string;
  description?: string;
  args_hint?: string;
  /** What the composer takes over. Without it the command can't be chosen. */
  insert_text?: string;
  available?: boolean;
  /** A reason code. */
  unavailable_reason?: string;
  source: 'exec_machine' | 'cloud' | 'project' | 'builtin' | (string & {});
  kind?: 'skill' | 'builtin' | (string & {});
  version?: string;
  /** The device that a command of the source `exec_machine` comes from. */
  source_machine_name?: string;
}

export interface ListSlashCommandsResponse {
  commands: SlashCommand[];
}

/** Where commands are to work. */
export interface ListSlashCommandsRequest {
  session_id?: string;
  workspace_id?: string;
  project_id?: string;
  harness?: string;
  runner_machine_id?: string;
  exec_machine_id?: string;
  /** Of the descriptions. */
  lang?: 'zh' | 'en';
}
