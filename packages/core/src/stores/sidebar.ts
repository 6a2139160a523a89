import { createStore, type Store } from './store.ts';

/** How the sidebar groups its sessions. Written by the sidebar's sync alone. */
export interface SidebarState {
  /** Session ids by group: `pinned`, `recent`, `flat` (all in one list), or one per project. */
  readonly groups: Readonly<Record<string, readonly string[]>>;
  /** Keys of the groups, as shown. */
  readonly groupOrder: readonly string[];
  readonly pinned: readonly string[];
  readonly unreadBySession: Readonly<Record<string, 1>>;
}

export function createSidebarStore(): Store<SidebarState> {
  return createStore<SidebarState>({ groups: {}, groupOrder: [], pinned: [], unreadBySession: {} });
}
