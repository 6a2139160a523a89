import type { Store } from '@qd/core/stores/store.ts';
import { useEffect, useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import type { ConversationFacts } from './conversation/board.ts';
import {
  createConversation,
  type ConversationOperations,
} from './conversation/createConversation.ts';

/** What changes now and then, and not with each word that the agent writes. */
type SlowFacts = Omit<ConversationFacts, 'conv'>;

export interface SessionConversation extends SlowFacts, ConversationOperations {
  /** Everything, for the parts of a page that follow what arrives. Read it with `useStore`. */
  live: Pick<Store<ConversationFacts>, 'getState' | 'subscribe'>;
}

/** The session, kept up to date for as long as the view shows it, and all that can be done in it. */
export function useSessionConversation(sessionId: string): SessionConversation {
  const app = useAppServices();
  const { open, operations, live } = useMemo(() => {
    const { getState, subscribe, ...conversation } = createConversation(app, sessionId);
    return { ...conversation, live: { getState, subscribe } };
  }, [app, sessionId]);
  const [selectSlow] = useState(createSlowSelector);
  const facts = useStore(live, selectSlow);
  useEffect(open, [open]);

  return useMemo(() => ({ ...facts, ...operations, live }), [facts, operations, live]);
}

/** Gives the same object until one of the slow facts changes. */
function createSlowSelector(): (facts: ConversationFacts) => SlowFacts {
  let last: SlowFacts | undefined;
  return ({ conv: _conv, ...facts }) => {
    const names = Object.keys(facts) as (keyof SlowFacts)[];
    const isSame = names.every((name) => last && Object.is(last[name], facts[name]));
    last = isSame && last ? last : facts;
    return last;
  };
}
