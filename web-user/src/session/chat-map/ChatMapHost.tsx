import type { Session } from '@qd/contracts/session.ts';
import {
  hasSessionWideAllow,
  INITIAL_CONVERSATION,
  type ConversationState,
} from '@qd/core/domain/conversation/conversation.ts';
import { deriveConversationItems } from '@qd/core/domain/conversation/conversationItems.ts';
import { memo, useEffect, useMemo, useSyncExternalStore, type RefObject } from 'react';
import { useStore } from '#app/useStore.ts';
import { useDelayedApprovals } from '../approvals/index.ts';
import type { TimelineHandle } from '../timeline/index.ts';
import type { SessionConversation } from '../useSessionConversation.ts';
import { ChatMap } from './ChatMap.tsx';
import { chatMapTurns } from './chatTurns.ts';
import { timelineTurnLocator } from './turnLocator.ts';

/** Below it, in pixels, the transcript needs all of its width. */
const CHAT_MAP_MIN_WIDTH = 820;
const CHAT_MAP_MIN_TURNS = 2;

export interface ChatMapHostProps {
  session: Session;
  /** Followed here, so that the page isn't drawn with each word of the agent. */
  live: SessionConversation['live'];
  timeline: RefObject<TimelineHandle | null>;
  /** Of the timeline, once that is laid out. */
  scrollElement: HTMLElement | null;
}

/** The map of a session's page, where there is room for it and something to lead to. */
export function ChatMapHost({ session, live, timeline, scrollElement }: ChatMapHostProps) {
  const persisted = useStore(live, ({ conv }) => conv.persisted);
  const answers = useStore(live, ({ conv }) => conv.answers);
  // A new list each time that something changes, mostly without anything in it.
  const outbox = useStore(live, ({ conv }) =>
    conv.outbox.length > 0 ? conv.outbox : INITIAL_CONVERSATION.outbox,
  );
  // What streams changes all the time, and no turn says more by it.
  const settled = useMemo(
    () => ({ ...INITIAL_CONVERSATION, persisted, answers, outbox }),
    [persisted, answers, outbox],
  );
  const isWide = useWidth(scrollElement) >= CHAT_MAP_MIN_WIDTH;
  if (!isWide || !scrollElement) return null;

  const { session_id: sessionId, state, fork_last_seq: forkLastSeq } = session;
  const isRunning = state === 'queued' || state === 'starting' || state === 'running';
  const shared = { sessionId, forkLastSeq, isRunning, timeline, scrollElement };
  return <ConversationMap {...shared} conv={settled} />;
}

interface ConversationMapProps extends Pick<ChatMapHostProps, 'timeline'> {
  conv: ConversationState;
  sessionId: string;
  forkLastSeq: number | undefined;
  isRunning: boolean;
  scrollElement: HTMLElement;
}

const ConversationMap = memo(function ConversationMap(props: ConversationMapProps) {
  const { sessionId, conv, forkLastSeq, isRunning, timeline, scrollElement } = props;
  const items = useMemo(() => deriveConversationItems(conv, { forkLastSeq }), [conv, forkLastSeq]);
  const delays = useMemo(() => hasSessionWideAllow(conv), [conv]);
  const shown = useDelayedApprovals(items, delays);
  const turns = useMemo(() => chatMapTurns(shown, isRunning), [shown, isRunning]);
  const locator = useMemo(() => timelineTurnLocator(timeline), [timeline]);
  useEffect(() => locator.dispose, [locator]);

  if (turns.length < CHAT_MAP_MIN_TURNS) return null;
  return (
    <ChatMap sessionId={sessionId} turns={turns} locator={locator} scrollElement={scrollElement} />
  );
});

/** 0 without an element. */
function useWidth(element: HTMLElement | null): number {
  const subscribe = useMemo(
    () => (onChange: () => void) => {
      if (!element) return () => {};
      const observer = new ResizeObserver(onChange);
      observer.observe(element);
      return () => observer.disconnect();
    },
    [element],
  );
  return useSyncExternalStore(subscribe, () => element?.clientWidth ?? 0);
}
