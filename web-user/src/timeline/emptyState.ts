import type { OutboxState } from '@qd/core/realtime/outboxItems.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';

// One object each, so that reads compare equal.

/** For a transcript in an app without an outbox. */
export const fallbackOutboxStore: Store<OutboxState> = createStore<OutboxState>({ bySession: {} });

export const emptyKeyList: readonly string[] = [];
