/*
 * Gathers the sources of a session from its events, newest event first and without repeats.
 * Completed turns give the sources they name, user messages give their attachments, and other
 * events give nothing.
 */
import type { ListSessionSourcesResponse, SessionSource } from '@qd/contracts/session.ts';
import type { MessagePayload, StatusPayload } from '../agent/events.ts';
import { sessionOf, type OperationHandlers } from '../operation.ts';
import { readInteger } from '../params.ts';

export const sourceHandlers = {
  /** What a session's work rests on: pages and files that a turn names, and the user's uploads. */
  'session.ListSessionSources'(params, context): ListSessionSourcesResponse {
    const { events } = sessionOf(params, context);
    // Superseded events are dropped first, so a source that only they name disappears. Reversal is
    // by event: the sources within one event keep their order.
    const latestFirst = events
      .filter((event) => event.superseded_by_seq === undefined)
      .toReversed()
      .flatMap(({ payload }) => sourcesOf(payload as Partial<MessagePayload & StatusPayload>));
    // Keyed by address, or by attachment id for want of one. The first to arrive is the newest, so
    // a page named in turns 2 and 5 keeps the entry of turn 5.
    const unique = new Map<string | undefined, SessionSource>();
    for (const source of latestFirst) {
      const id = source.url ?? source.attachment_id;
      if (!unique.has(id)) unique.set(id, source);
    }
    // The limit applies after repeats are gone. Without one, `slice` runs to the end.
    return { items: [...unique.values()].slice(0, readInteger(params, 'limit')) };
  },
} satisfies OperationHandlers;

function sourcesOf(payload: Partial<MessagePayload & StatusPayload>): SessionSource[] {
  if (payload.status === 'turn_completed') return payload.sources ?? [];
  if (payload.role !== 'user') return [];
  return (payload.attachments ?? []).map(({ ref, name = '', content_type }) => ({
    kind: 'upload',
    attachment_id: ref,
    title: name,
    content_type,
  }));
}
