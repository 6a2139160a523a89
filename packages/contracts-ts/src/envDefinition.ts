/** How a project is made ready on a cloud server. */
export interface EnvDefinition {
  definition_id: string;
  project_id: string;
  /** A shell script. */
  setup?: string;
  /** The command that starts the project. */
  start?: string;
}

export interface ListEnvDefinitionsResponse {
  definitions: EnvDefinition[];
}
