/** A project as the service reports it. */
export interface Project {
  project_id: string;
  workspace_id?: string;
  name?: string;
  description?: string;
  state?: 'creating' | 'initializing' | 'failed' | 'deleted' | 'published' | (string & {});
  pinned?: boolean;
  created_at?: string;
  updated_at?: string;
  /** Its folder on the machine where it runs. */
  dir?: string;
  sources?: ProjectSource[];

  /** `local` for a project that lives in a folder of one computer. */
  run_location?: 'local' | (string & {});
  /** How a project came from a computer. Absent for one that began in the cloud. */
  local_origin?: 'new' | 'github' | 'folder' | (string & {});
  /** The computer of a local project, or the one that a cloud project is linked to. */
  local_device_id?: string;
  /** The name of its folder there. */
  local_display_name?: string;
  /** SHA-256 of the folder's path, in hex: the path itself stays on the computer. */
  local_path_hash?: string;
  /** The remote repository of a local project. */
  local_source_url?: string;
  /** How far a local project is on its way to the cloud. */
  cloud_attach?: 'attaching' | 'failed' | 'attached' | (string & {});

  /** How far the setup of its cloud environment is. */
  env_status?: 'ready' | 'pending' | 'running' | 'failed' | 'published' | (string & {});
  env_publish_pending?: boolean;
  /** Why the setup failed. */
  env_error?: string;
  /** Names of the variables that the environment still lacks. */
  missing_env?: string[];
  /** The latest run of the setup. */
  setup_execution_id?: string;

  default_branch?: string;
  base_branch?: string;
  /** What an agent does with finished work. `custom` follows `ship_prompt`. */
  commit_mode?: 'pr' | 'push' | 'custom';
  ship_prompt?: string;
  commit_author?: 'agent' | 'me';
}

/** Where a part of a project's files comes from. */
export interface ProjectSource {
  source_id?: string;
  kind?: 'github' | 'local_folder' | 'upload' | (string & {});
  /** Owner and name of a GitHub repository, with a slash between. */
  repo_full_name?: string;
  /** The branch or commit that was taken. */
  ref?: string;
  local_display_name?: string;
  path?: string;
  upload_id?: string;
}

export interface ListProjectsResponse {
  projects?: Project[];
}

/** A copy of a project on one of the user's machines. */
export interface ProjectReplica {
  machine_id: string;
  /** `removed` once the copy is gone. */
  state?: 'removed' | (string & {});
}

export interface ListReplicasResponse {
  replicas?: ProjectReplica[];
}

/** What a new project can begin with. */
export interface ProjectTemplate {
  template: string;
  name: string;
  description?: string;
  runtime?: string;
}

export interface ListProjectTemplatesResponse {
  templates?: ProjectTemplate[];
}

export interface SourceRef {
  source_id: string;
}

/** What deleting a project would lose: the answer of `project.GetUnpushedChanges`. */
export interface UnpushedChanges {
  has_changes: boolean;
  repos: UnpushedRepo[];
}

export interface UnpushedRepo {
  /** Inside the project; "." for the project's own folder. */
  repo_dir: string;
  source_id?: string;
  /** With the letters of `git status`. */
  uncommitted: { path: string; status: string }[];
  unpushed_commits: { sha: string; subject: string }[];
  /** There are more than those listed. */
  truncated?: boolean;
}

/** A project's files on their way into an archive. */
export interface ProjectExport {
  operation_id: string;
  status: 'accepted' | 'running' | 'succeeded' | 'failed' | (string & {});
  download_url?: string;
  download_expires_at?: string;
  archive_expires_at?: string;
  total_bytes?: number;
  uploaded_bytes?: number;
  error?: string;
}

/** A project in the cloud or, where `run_location` is `local`, of a folder on one computer. */
export interface CreateProjectRequest extends Pick<
  Project,
  'run_location' | 'local_origin' | 'local_device_id' | 'local_display_name' | 'local_path_hash'
> {
  workspace_id: string;
  name?: string;
  /** The id of a `ProjectTemplate`. */
  template?: string;
  sources?: NewProjectSource[];
}

/** Carries only the fields that change. */
export interface UpdateProjectRequest extends Pick<
  Project,
  | 'project_id'
  | 'name'
  | 'description'
  | 'base_branch'
  | 'commit_mode'
  | 'ship_prompt'
  | 'commit_author'
> {}

/** What is to become a part of a project's files. */
export type NewProjectSource =
  | { kind: 'github'; repo_full_name: string; connector_ref?: string }
  | { kind: 'upload'; upload_id: string; path: string };
