/** What a session changed: the answer of `project.SessionDiff`. */
export interface SessionDiffResponse {
  /** Absent when nothing changed. */
  files?: SessionDiffFile[];
}

/** Everything that the session changed, or only what its latest turn did. */
export type SessionDiffRange = 'all' | 'last_turn';

export interface SessionDiffFile {
  /** Below the project's folder, with "/" between the names. */
  path: string;
  status: 'added' | 'deleted' | 'modified' | (string & {});
  /** A unified diff. Empty for a binary file. */
  patch?: string;
  /** The change is a guess from what the agent ran. */
  inferred?: boolean;
  /** Who changed the file again afterwards. */
  overwritten_by?: string[];
}
