/*
 * Plays the part of the server for one session. Whole events go through a deriver, whose rows are
 * put into the rows store, while pieces of an answer go to the streaming store alone. Deriver and
 * tracker live as long as the returned object, so calls that belong together must use the same
 * one.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import { removeSessionRows, setSessionRows } from '@qd/core/stores/rows.ts';
import { applyStreamingEvents, createStreamingTracker } from '@qd/core/stores/streaming.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';

/** A session whose events come from here and go into the app's real stores. */
export function createSession({ rows: rowsStore, streaming }: AppStores, sessionId: string) {
  const tracker = createStreamingTracker();
  const deriver = new TimelineDeriver();

  // The default is evaluated at each call, so show() takes the deriver's current rows. Passing a
  // part of them changes what is shown, not what the deriver holds.
  const show = (shown: readonly TimelineRow[] = deriver.rows()) =>
    setSessionRows(rowsStore, sessionId, shown);
  const append = (type: string, payload: object): PersistedEvent => {
    // Numbers go on from the highest that the deriver has seen: after a load that ends at 900, the
    // next event gets 901.
    const seq = deriver.maxSeq + 1;
    const created_at = new Date().toISOString();
    const event = { session_id: sessionId, seq, type, payload, created_at };
    deriver.append([event]);
    show();
    return event;
  };

  return {
    rows: () => deriver.rows(),
    show,
    append,
    load(events: readonly PersistedEvent[]): void {
      deriver.append(events);
      show();
    },
    /** The next piece of an answer. */
    write(messageId: string, text: string): void {
      // A piece takes no sequence number and leaves the deriver alone. Only store makes the answer
      // an event.
      const payload = { role: 'assistant', message_id: messageId, delta: true, text };
      const streamed = [{ type: 'message', payload }];
      applyStreamingEvents(streaming, sessionId, tracker, [], streamed, Date.now());
    },
    store(messageId: string, text: string): void {
      const event = append('message', { role: 'assistant', message_id: messageId, text });
      applyStreamingEvents(streaming, sessionId, tracker, [event], [], Date.now());
    },
    drop: () => removeSessionRows(rowsStore, sessionId),
  };
}
