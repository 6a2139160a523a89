/** How a project is made ready on a cloud server. */
export interface EnvDefinition {
  env_definition_id: string;
  project_id: string;
  /** A shell script. */
  setup?: string;
  /** The command that starts the project. */
  start?: string;
  /** What the project runs on, in words. */
  runtime?: string;
  required_env?: RequiredEnv[];
}

/** A variable that the project can't do without. */
export interface RequiredEnv {
  name: string;
  /** Absent means yes. */
  sensitive?: boolean;
  suggested_value?: string;
  /** Where its value is best kept. */
  scope_hint?: 'workspace' | 'project' | (string & {});
}

export interface ListEnvDefinitionsResponse {
  /** The current one first. */
  definitions?: EnvDefinition[];
}

/** Without texts and id, `project.RunSetup` runs the current definition. */
export interface EnvDefinitionRequest {
  project_id: string;
  env_definition_id?: string;
  setup?: string;
  start?: string;
}

/** The answer of `project.RunSetup`. */
export interface RunSetupResponse {
  started_at?: string;
  /** The definition that runs: a new one when texts were sent. */
  env_definition_id?: string;
}

/** How the latest setup went: the answer of `project.GetSetupLog`. */
export interface SetupLog {
  execution_id: string;
  /** Sent with the next question, it leaves out what was answered before. */
  cursor?: string;
  started_at?: string;
  /** Absent while it runs. */
  finished_at?: string;
  usage?: SetupUsage;
}

/** What the agent that wrote the setup has used. */
export interface SetupUsage {
  model?: string;
  reasoning_effort?: string;
  /** How full its context was. */
  context_tokens?: number;
  input_tokens: number;
  output_tokens: number;
  cache_tokens?: number;
  /** In US dollars. */
  estimated_cost_usd?: number;
}
