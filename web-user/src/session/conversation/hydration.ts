import {
  doneIdOf,
  INITIAL_CONVERSATION,
  type ConversationState,
} from '@qd/core/domain/conversation/conversation.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { sortedEvents } from '@qd/core/stores/events.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { syncedSessions } from '#app/sessionMemory.ts';

/** The conversation as the stores hold it. Of a session that isn't complete there, nothing. */
export function hydrationState(stores: AppStores, sessionId: string): ConversationState {
  const isComplete = syncedSessions(stores).has(sessionId);
  const log = isComplete ? lookUp(stores.events.getState().bySession, sessionId) : undefined;
  const persisted = sortedEvents(log);
  return {
    ...INITIAL_CONVERSATION,
    persisted,
    maxSeq: persisted.at(-1)?.seq ?? 0,
    doneMessageIds: new Set(persisted.flatMap((event) => doneIdOf(event) ?? [])),
  };
}
