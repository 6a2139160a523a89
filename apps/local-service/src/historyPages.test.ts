/*
 * Checks how one fixed log is cut into pages, forward after a sequence number or backward from an
 * end. Each row of the table gives a request and the whole page expected for it, with the messages
 * reduced to their sequence numbers. An empty log has a case of its own.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { describe, expect, it } from 'vitest';
import { historyPage, type HistoryRequest } from './historyPages.ts';

/** Two turns; the second was edited: 6 to 8 are replaced by what follows. 12 is a hole. */
const EVENTS = [
  event(1, 'message'),
  event(2, 'status', { status: 'turn_started' }),
  event(3, 'message'),
  event(4, 'status', { status: 'turn_completed' }),
  event(5, 'message'),
  event(6, 'message', {}, 10),
  event(7, 'status', { status: 'turn_started' }, 10),
  event(8, 'status', { status: 'turn_completed' }, 10),
  event(9, 'status', { status: 'messages_superseded' }),
  event(10, 'message'),
  event(11, 'status', { status: 'turn_started' }),
  event(13, 'message'),
];

describe('historyPage', () => {
  // How a backward row comes about: before_seq 9 leaves 1 to 8, the edit hides 6 to 8, and limit 3
  // keeps 3, 4 and 5. window_max_seq is still 8, as it counts the hidden events. The turn that
  // started at 2 is open where the page begins, hence cut_mid_turn.
  it.each<[why: string, HistoryRequest, page: object]>([
    [
      'forward pages keep what an edit replaced, so that no gap looks like a loss',
      { since_seq: 4, limit: 5 },
      { seqs: [5, 6, 7, 8, 9], has_more: true, max_seq: 13 },
    ],
    [
      'the last forward page says so',
      { since_seq: 11 },
      { seqs: [13], has_more: false, max_seq: 13 },
    ],
    ['nothing new is an empty page', { since_seq: 13 }, { seqs: [], has_more: false, max_seq: 13 }],
    [
      'the tail leaves out what an edit replaced',
      { tail: true, limit: 5 },
      {
        seqs: [5, 9, 10, 11, 13],
        has_more: false,
        has_more_before: true,
        min_seq: 5,
        window_max_seq: 13,
        max_seq: 13,
        cut_mid_turn: false,
      },
    ],
    [
      'an older page may begin inside a turn',
      { before_seq: 9, limit: 3 },
      {
        seqs: [3, 4, 5],
        has_more: false,
        has_more_before: true,
        min_seq: 3,
        window_max_seq: 8,
        max_seq: 13,
        cut_mid_turn: true,
      },
    ],
    [
      'the first page reaches down to the start, and replaced events come on request',
      { before_seq: 8, include_superseded: true },
      {
        seqs: [1, 2, 3, 4, 5, 6, 7],
        has_more: false,
        has_more_before: false,
        min_seq: 1,
        window_max_seq: 7,
        max_seq: 13,
        cut_mid_turn: false,
      },
    ],
  ])('%s', (_why, request, expected) => {
    // The rest of the page is compared in full, so a forward page that gave a value to
    // has_more_before would fail.
    const { messages, ...page } = historyPage(EVENTS, request);
    expect({ seqs: messages.map(({ seq }) => seq), ...page }).toEqual(expected);
  });

  it('answers a session without events', () => {
    expect(historyPage([], { tail: true })).toMatchObject({
      messages: [],
      has_more_before: false,
      window_max_seq: 0,
    });
  });
});

/**
 * Without superseded_by_seq an event counts as current, and backward pages show it.
 */
function event(
  seq: number,
  type: string,
  payload: object = {},
  superseded_by_seq?: number,
): PersistedEvent {
  return { session_id: 's', seq, type, payload, created_at: '', superseded_by_seq };
}
