import type { SessionLog } from './sessionLog.ts';

export interface User {
  user_id: string;
  display_name: string;
  email: string;
  login_methods: string[];
}

export interface Workspace {
  workspace_id: string;
  user_id: string;
  name: string;
  region: string;
}

export interface Project {
  project_id: string;
  workspace_id: string;
  name: string;
  /** The project's folder as the service names it. */
  dir: string;
  /** The real folder on this machine, a git repository; never sent to clients. */
  localDir: string;
  state: string;
  run_location: string;
  env_status: string;
}

/** Everything the service knows. Fresh for each test, kept over restarts for daily use. */
export interface ServiceState {
  users: Map<string, User>;
  workspaces: Map<string, Workspace>;
  projects: Map<string, Project>;
  sessions: Map<string, SessionLog>;
}
