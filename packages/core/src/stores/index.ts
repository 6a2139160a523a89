/*
 * Gathers the client's shared stores into one object, so that code can be handed all of them
 * together. Nothing here links one store to another: each factory is called without arguments, and
 * removing a session from the sessions store leaves its rows where they are. Whoever holds the
 * object has to bring such a change to each store that it concerns.
 */
import type { Store } from './store.ts';
import { createAccountStore, type AccountStore } from './account.ts';
import { createApprovalsStore, type ApprovalsState } from './approvals.ts';
import { createDrawerStore, type DrawerStore } from './drawer.ts';
import { createEventsStore, type EventsState } from './events.ts';
import { createRowsStore, type RowsState } from './rows.ts';
import { createSessionsStore, type SessionsStore } from './sessions.ts';
import { createSidebarStore, type SidebarState } from './sidebar.ts';
import { createStreamingStore, type StreamingStoreState } from './streaming.ts';
import { createSubagentsStore, type SubagentsStoreState } from './subagents.ts';

/** The interface's shared state. Every app object has its own. */
export interface AppStores {
  /** The sessions that the client knows. */
  readonly sessions: SessionsStore;
  /** The stored events of open sessions; rows and subagents are derived from them. */
  readonly events: Store<EventsState>;
  /**
   * Holds measured row heights beside the rows, even for a session that has no rows.
   */
  readonly rows: Store<RowsState>;
  readonly subagents: Store<SubagentsStoreState>;
  readonly streaming: Store<StreamingStoreState>;
  readonly approvals: Store<ApprovalsState>;
  readonly drawer: DrawerStore;
  readonly account: AccountStore;
  readonly sidebar: Store<SidebarState>;
}

/**
 * Runs the factories anew on each call, so what one caller writes doesn't show in another's
 * sessions or rows.
 */
export function createStores(): AppStores {
  return {
    sessions: createSessionsStore(),
    events: createEventsStore(),
    rows: createRowsStore(),
    subagents: createSubagentsStore(),
    streaming: createStreamingStore(),
    approvals: createApprovalsStore(),
    drawer: createDrawerStore(),
    account: createAccountStore(),
    sidebar: createSidebarStore(),
  };
}
