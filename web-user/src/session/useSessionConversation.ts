import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { ConversationFacts } from './conversation/board.ts';
import {
  createConversation,
  type ConversationOperations,
} from './conversation/createConversation.ts';

export interface SessionConversation extends ConversationFacts, ConversationOperations {}

/** The session, kept up to date for as long as the view shows it, and all that can be done in it. */
export function useSessionConversation(sessionId: string): SessionConversation {
  const app = useAppServices();
  const conversation = useMemo(() => createConversation(app, sessionId), [app, sessionId]);
  const { getState, subscribe, open, operations } = conversation;
  const facts = useSyncExternalStore(subscribe, getState);
  useEffect(open, [open]);
  return useMemo(() => ({ ...facts, ...operations }), [facts, operations]);
}
