/** One name in a project's folder. */
export interface ProjectFileEntry {
  /** Below the project's folder, with "/" between the names. */
  path: string;
  name: string;
  type: 'dir' | 'file';
}

/** A folder of a project: the answer of `project.ListFiles`. */
export interface ListFilesResponse {
  entries: ProjectFileEntry[];
  /** The folder holds more than the 1000 entries listed. */
  truncated?: boolean;
}

/** A file of a project: the answer of `project.ReadFile`. */
export interface ProjectFileContent {
  content_base64: string;
  mime?: string;
  /** Of the whole file, in bytes. */
  size?: number;
  /** The file goes on after the 1 MiB sent. */
  truncated?: boolean;
}
