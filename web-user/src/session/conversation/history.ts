import type { PersistedEvent } from '@qd/contracts/events.ts';
import {
  INITIAL_CONVERSATION,
  type ConversationState,
} from '@qd/core/domain/conversation/conversation.ts';
import { deriveConversationItems } from '@qd/core/domain/conversation/conversationItems.ts';
import type { SessionEvent } from '@qd/core/domain/events/sessionEvent.ts';
import type { TimelineItem } from '@qd/core/domain/fold/timelineItem.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { userMessageId } from '@qd/core/realtime/outbox.ts';
import { sortedEvents } from '@qd/core/stores/events.ts';
import { syncedSessions } from '#app/sessionMemory.ts';
import type { ConversationParts } from './board.ts';
import { hydrationState } from './hydration.ts';

const PAGE_SIZE = 1000;
const MAX_PAGES = 20;

export interface HistoryOperations {
  /** What stood from `fromSeq` to before `toSeq` until edits replaced it. */
  loadSuperseded: (fromSeq: number, toSeq: number) => Promise<TimelineItem[]>;
  /** The conversation from its first event, for an export. Fails when it can't be had. */
  fullConv: () => Promise<ConversationState>;
}

export function createHistoryOperations(parts: ConversationParts): HistoryOperations {
  const { app, sessionId, board } = parts;
  const { realtime, stores } = app;

  return {
    async loadSuperseded(fromSeq, toSeq) {
      const events = await fetchUntil(parts, fromSeq, toSeq);
      const persisted = events
        .filter(({ seq }) => seq >= fromSeq && seq < toSeq)
        .filter((event) => !isSupersededNote(event))
        // Shown by themselves, they are a conversation like any other.
        .map(({ superseded_by_seq: _replacedBy, ...event }) => event);
      const maxSeq = persisted.at(-1)?.seq ?? 0;
      return deriveConversationItems({ ...INITIAL_CONVERSATION, persisted, maxSeq });
    },

    async fullConv() {
      if (realtime.historyWindow(sessionId)?.hasMoreBefore) {
        await realtime.loadOlderUntil(sessionId, 1);
      }
      const isWhole = realtime.historyWindow(sessionId)?.hasMoreBefore === false;
      if (!isWhole || !syncedSessions(stores).has(sessionId)) {
        throw new Error('history incomplete');
      }
      const { persisted, maxSeq, doneMessageIds } = hydrationState(stores, sessionId);
      return { ...board.getState().conv, persisted, maxSeq, doneMessageIds };
    },
  };
}

/** With what edits have replaced. */
async function fetchUntil(
  { app, sessionId }: ConversationParts,
  fromSeq: number,
  toSeq: number,
): Promise<PersistedEvent[]> {
  const events: PersistedEvent[] = [];
  let since_seq = fromSeq - 1;
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const { messages, has_more } = await app.api.call('messaging.FetchMessages', {
      session_id: sessionId,
      since_seq,
      limit: PAGE_SIZE,
      include_superseded: true,
    });
    events.push(...messages);
    // A page may come in any order.
    const lastSeq = messages.reduce((seq, event) => Math.max(seq, event.seq), 0);
    if (!has_more || messages.length === 0 || lastSeq >= toSeq) break;
    since_seq = lastSeq;
  }
  return events.toSorted((a, b) => a.seq - b.seq);
}

/**
 * Lets go of the messages that the service has stored and this page will never get: the latest history
 * leaves out what an edit elsewhere has replaced, and what is older.
 */
export async function dropReplaced(parts: ConversationParts): Promise<void> {
  const { app, sessionId, board } = parts;
  const { outbox, stores } = app;
  const taken = outbox.list(sessionId).filter(({ isTaken }) => isTaken);
  const log = lookUp(stores.events.getState().bySession, sessionId);
  const { maxSeq = 0 } = log ?? {};
  if (taken.length === 0 || sortedEvents(log).length === maxSeq) return;

  const events = await fetchUntil(parts, 1, maxSeq);
  const passed = new Set(events.filter(({ seq }) => seq <= maxSeq).map(userMessageId));
  for (const { clientMsgId } of taken.filter((item) => passed.has(item.clientMsgId))) {
    void outbox.remove(sessionId, clientMsgId);
    board.dispatch([{ type: 'unsend', clientMsgId }]);
  }
}

function isSupersededNote(event: PersistedEvent): boolean {
  const { type, payload } = event as SessionEvent;
  return type === 'status' && payload?.status === 'messages_superseded';
}
