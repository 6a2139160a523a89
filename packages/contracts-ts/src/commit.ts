/** A commit of a project's repository. */
export interface ProjectCommit {
  sha: string;
  /** The first line of its message. */
  title: string;
  author_name?: string;
  authored_at: string;
  /** Present when an agent made it. */
  agent?: { harness?: string };
  changed_files?: number;
}

/** The answer of `project.ListCommits`, newest first. */
export interface ListCommitsResponse {
  commits: ProjectCommit[];
  page?: { next_cursor?: string };
}

/** What a commit changed: the answer of `project.GetCommit`. */
export interface CommitDetail {
  files: CommitFileChange[];
  /** How many more files it changed than `files` lists. */
  more_files?: number;
}

export interface CommitFileChange {
  path: string;
  status: 'deleted' | (string & {});
  /** Lines. Absent for a binary file. */
  additions?: number;
  deletions?: number;
}
