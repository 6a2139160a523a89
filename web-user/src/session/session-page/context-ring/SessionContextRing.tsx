import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useState } from 'react';
import { useCatalogModels } from '#app/accounts/index.ts';
import { useStore } from '#app/useStore.ts';
import type { ConversationFacts } from '../../conversation/board.ts';
import type { SessionConversation } from '../../useSessionConversation.ts';
import { lastContextTokens } from '../status/index.ts';
import { ContextRing } from './ContextRing.tsx';
import { contextWindowOf } from './contextWindow.ts';

export interface SessionContextRingProps {
  session: Session;
  live: SessionConversation['live'];
}

/** How full the context of the open session is. */
export function SessionContextRing({ session, live }: SessionContextRingProps) {
  const [selectUsed] = useState(createUsedSelector);
  const counted = useStore(live, selectUsed);
  const { harness = '', credential_source: source = 'gateway_issued', context_tokens } = session;
  const used = counted === null ? undefined : (counted ?? context_tokens);
  const catalog = useCatalogModels(harness, used && harness ? source : undefined);
  return <ContextRing used={used} max={contextWindowOf(session, catalog?.models ?? undefined)} />;
}

/** Null when the count no longer holds, undefined when there is none. */
function createUsedSelector(): (facts: ConversationFacts) => number | null | undefined {
  let seen: readonly PersistedEvent[] | undefined;
  let used: number | null | undefined;
  return ({ conv: { persisted } }) => {
    if (persisted !== seen) {
      const last = lastContextTokens(persisted);
      used = last === null ? null : last?.used;
    }
    seen = persisted;
    return used;
  };
}
