/** A project as the service reports it. */
export interface Project {
  project_id: string;
  name?: string;
  state?: 'creating' | 'initializing' | 'failed' | 'deleted' | (string & {});
  /** `local` for a project that lives in a folder of one computer. */
  run_location?: 'local' | (string & {});
  /** How far the setup of its cloud environment is. */
  env_status?: 'ready' | 'pending' | 'running' | 'failed' | 'published' | (string & {});
}
