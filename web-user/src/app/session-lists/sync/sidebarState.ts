import type { Project } from '@qd/contracts/project.ts';
import type { SessionGroups, SidebarPrefs } from '@qd/contracts/sidebar.ts';
import type { Store } from '@qd/core/stores/store.ts';
import type { HereInfo } from '../model/moveRules.ts';

/** What the sidebar knows of one workspace, besides the sessions themselves. */
export interface SidebarSyncState {
  /** The first load has ended, well or not. */
  readonly loaded: boolean;
  /** Why the last load failed. */
  readonly error: unknown;
  readonly projects: readonly Project[];
  /** The service has told the projects. Until then nobody knows whether there are any. */
  readonly hasProjects: boolean;
  /** Why they couldn't be loaded last. */
  readonly projectsError: unknown;
  /** Null until the service has told. */
  readonly prefs: SidebarPrefs | null;
  /** Where chats show that don't show in their own project. */
  readonly groups: SessionGroups;
  /** Up to which event the user has seen each session. Half an event less: marked as unread. */
  readonly seen: ReadonlyMap<string, number>;
  readonly here: HereInfo;
}

export type SidebarData = Store<SidebarSyncState>;
