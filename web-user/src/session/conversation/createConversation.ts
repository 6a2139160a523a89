import type { Scheduler } from '@qd/core/runtime.ts';
import { removeSessionEvents } from '@qd/core/stores/events.ts';
import { joinUndos } from '@qd/core/undos.ts';
import type { AppServices } from '#app/appServices.ts';
import { markSessionOpen, releaseSession, syncedSessions } from '#app/sessionMemory.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { createAnswerApproval, type AnswerApproval } from './answers.ts';
import { createBoard, type ConversationBoard, type ConversationParts } from './board.ts';
import { feedEvents } from './eventFeed.ts';
import { findRequest } from './findRequest.ts';
import { createHistoryOperations, type HistoryOperations } from './history.ts';
import { createMessageOperations, type MessageOperations } from './messages.ts';
import { createSessionRecord } from './sessionRecord.ts';
import { createTurnStopper, type StopOperations } from './turnStopper.ts';

/** What a session's page can do in its session. The functions stay the same. */
export interface ConversationOperations
  extends MessageOperations, StopOperations, HistoryOperations {
  answer: AnswerApproval;
  /** Loads the session's record again. Never rejects: a failure shows as the banner. */
  reloadSession: () => Promise<void>;
}

export interface Conversation extends Pick<ConversationBoard, 'getState' | 'subscribe'> {
  operations: ConversationOperations;
  /** Follows the session from now on. Returns the end. */
  open: () => () => void;
}

/** One session as an open page sees it and talks to it. Does nothing before it is opened. */
export function createConversation(
  app: AppServices,
  sessionId: string,
  scheduler: Scheduler = sharedScheduler(),
): Conversation {
  const { stores, realtime } = app;
  const board = createBoard(app, sessionId);
  const parts: ConversationParts = { app, sessionId, board, scheduler };
  const record = createSessionRecord(parts);
  const { reload: reloadSession } = record;
  const { noteTurnEnd, stop, stopForEdit } = createTurnStopper(parts, record);

  function open(): () => void {
    markSessionOpen(stores, sessionId);
    // An incomplete log can't be added to: what is missing may lie anywhere.
    if (!syncedSessions(stores).has(sessionId)) removeSessionEvents(stores.events, sessionId);
    const end = joinUndos([
      board.open(),
      realtime.onStatusChange((conn) => board.set({ conn })),
      feedEvents({ ...parts, reloadSession, noteTurnEnd }),
      record.open(),
      findRequest(parts),
    ]);
    return () => {
      end();
      releaseSession(stores, sessionId);
    };
  }

  return {
    getState: board.getState,
    subscribe: board.subscribe,
    operations: {
      ...createMessageOperations(parts, reloadSession),
      ...createHistoryOperations(parts),
      answer: createAnswerApproval(parts, reloadSession),
      stop,
      stopForEdit,
      reloadSession,
    },
    open,
  };
}
