/** How a user arranged the lists of a workspace, on every device the same. */
export interface SidebarPrefs {
  workspace_id: string;
  /** `project` when absent. */
  org?: SidebarOrg;
  /** Ids of projects, as the user dragged them. Those missing here stand before them. */
  project_order?: string[];
  session_groups?: SessionGroups;
  updated_at?: string;
}

/** Chats below their projects, or all in one list. */
export type SidebarOrg = 'project' | 'flat';

/** Chats that show elsewhere than in their own project: a project's id, or `none` for Recents. */
export type SessionGroups = Readonly<Record<string, string>>;

/** Tells a chat's agent and its readers where the user filed it. */
export interface NoteRegroupRequest {
  session_id: string;
  /** Project ids, or `none` for Recents. */
  from_group: string;
  to_group: string;
  /** The note of the move that this one takes back. */
  undo_of_seq?: number;
}

export interface NoteRegroupResponse {
  seq?: number;
}
