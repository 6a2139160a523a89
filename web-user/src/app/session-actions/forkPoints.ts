import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { MessagePayload, SessionEvent } from '@qd/core/domain/events/sessionEvent.ts';
import {
  isSuperseded,
  supersededRange,
  supersededRanges,
} from '@qd/core/domain/fold/superseded.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import {
  eventsAfter,
  sortedEvents,
  type EventsState,
  type SessionEventLog,
} from '@qd/core/stores/events.ts';
import { useMemo } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useStore } from '../useStore.ts';

/** The seq of the reply from which each turn can be forked. */
export type ForkPoints = ReadonlyMap<number, number>;

/** Turns that didn't end well have none. */
export function forkPoints(events: readonly PersistedEvent[]): ForkPoints {
  const points = new Map<number, number>();
  const replaced = supersededRanges(events);
  let openTurn: number | undefined;
  let lastReply: { turn: number | undefined; seq: number } | undefined;

  for (const event of events as readonly SessionEvent[]) {
    if (!event.payload || isSuperseded(event, replaced)) continue;
    if (event.type === 'message' && isReply(event.payload)) {
      lastReply = { turn: event.payload.turn ?? openTurn, seq: event.seq };
    } else if (event.type === 'status') {
      const { status, turn } = event.payload;
      if (status === 'turn_started') openTurn = turn;
      else if (status === 'turn_completed' && turn !== undefined && lastReply?.turn === turn) {
        points.set(turn, lastReply.seq);
      }
    }
  }
  return points;
}

/** The reply that a fork of the whole chat goes on from. */
export function lastForkPoint(points: ForkPoints): number | undefined {
  return points.size > 0 ? Math.max(...points.values()) : undefined;
}

/** An answer of the agent itself, not of one that works for it. */
function isReply({ role, parent_tool_use_id }: MessagePayload): boolean {
  return role === 'assistant' && !parent_tool_use_id;
}

/** Of an open session. The view draws again when a turn ends, not with every event. */
export function useForkPoints(sessionId: string): ForkPoints {
  const { events } = useAppServices().stores;
  return useStore(
    events,
    useMemo(() => createForkPointsSelector(sessionId), [sessionId]),
  );
}

/** Reads the whole log only when an event arrives that may change the points. */
export function createForkPointsSelector(sessionId: string): (state: EventsState) => ForkPoints {
  let seen: SessionEventLog | undefined;
  let points: ForkPoints = new Map();

  return ({ bySession }) => {
    const log = lookUp(bySession, sessionId);
    if (log === seen) return points;
    const newer = log && seen ? eventsAfter(log, seen.maxSeq) : [];
    // Without newer events, older history was added.
    if (newer.length === 0 || newer.some(changesPoints)) {
      points = forkPoints(sortedEvents(log));
    }
    seen = log;
    return points;
  };
}

function changesPoints(event: PersistedEvent): boolean {
  const { type, payload } = event as SessionEvent;
  const isTurnEnd = type === 'status' && payload?.status === 'turn_completed';
  return isTurnEnd || supersededRange(event) !== undefined;
}
