/** How eagerly a folder is kept in step with its copy in the cloud. */
export type SyncMode = 'auto' | 'manual';

/** The choice of the user, of a project or of a chat, and what follows from all three. */
export interface SyncSettings {
  /** The user has no `inherit`, projects and chats have no `custom`. */
  mode: SyncMode | 'custom' | 'inherit';
  /** With `custom`: for every project and chat that has no mode of its own. By default `auto`. */
  custom_default?: SyncMode;
  effective_mode: SyncMode;
  effective_source: 'user' | 'project' | 'session';
}

/** Without an id these are the user's own settings. */
export interface SyncTarget {
  project_id?: string;
  session_id?: string;
}

export interface PutSyncSettingsRequest extends SyncTarget {
  mode: SyncSettings['mode'];
  custom_default?: SyncMode;
}

/** A project or a chat that has a mode of its own. */
export interface SyncOverride {
  scope: 'project' | 'session';
  scope_id: string;
  mode: SyncMode;
  effective_mode: SyncMode;
}

export interface ListSyncOverridesResponse {
  overrides?: SyncOverride[];
}
