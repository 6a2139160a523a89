import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { FetchMessagesResponse } from '@qd/contracts/realtime.ts';
import { openTurn } from './agent/history.ts';

export interface HistoryRequest {
  since_seq?: number;
  before_seq?: number;
  tail?: boolean;
  limit?: number;
  include_superseded?: boolean;
}

const FORWARD_LIMIT = 200;
const BACKWARD_LIMIT = 1000;
const MAX_LIMIT = 1000;

/**
 * A page of a session's log. `events` is one snapshot: a page and its maximum that came from two
 * would hide an event stored in between, since clients go on after the maximum.
 */
export function historyPage(
  events: readonly PersistedEvent[],
  request: HistoryRequest,
): FetchMessagesResponse {
  return request.tail || request.before_seq !== undefined
    ? pageBefore(events, request)
    : pageAfter(events, request);
}

/** Holds what an edit has replaced, too: clients take a gap for a loss and wait for it. */
function pageAfter(
  events: readonly PersistedEvent[],
  { since_seq = 0, limit = FORWARD_LIMIT }: HistoryRequest,
): FetchMessagesResponse {
  const later = events.filter((event) => event.seq > since_seq);
  const messages = later.slice(0, clamp(limit));
  return {
    messages,
    has_more: messages.length < later.length,
    max_seq: events.at(-1)?.seq ?? 0,
  };
}

/** Leaves out what an edit has replaced, though the page's range covers it. */
function pageBefore(
  events: readonly PersistedEvent[],
  { before_seq = Infinity, limit = BACKWARD_LIMIT, include_superseded = false }: HistoryRequest,
): FetchMessagesResponse {
  const earlier = events.filter((event) => event.seq < before_seq);
  const visible = earlier.filter((event) => include_superseded || !event.superseded_by_seq);
  const messages = visible.slice(-clamp(limit));
  const hasMoreBefore = messages.length < visible.length;
  const minSeq = (hasMoreBefore ? messages : earlier)[0]?.seq;
  return {
    messages,
    has_more: false,
    has_more_before: hasMoreBefore,
    min_seq: minSeq,
    window_max_seq: earlier.at(-1)?.seq ?? 0,
    max_seq: events.at(-1)?.seq ?? 0,
    cut_mid_turn:
      hasMoreBefore && openTurn(earlier.filter((event) => event.seq < minSeq!)) !== undefined,
  };
}

function clamp(limit: number): number {
  return Math.min(Math.max(limit, 1), MAX_LIMIT);
}
