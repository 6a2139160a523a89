import type { PersistedEvent } from '@qd/contracts/events.ts';
import { TimelineDeriver } from '@qd/core/domain/timelineDeriver.ts';
import { removeSessionRows, setSessionRows } from '@qd/core/stores/rows.ts';
import { applyStreamingEvents, createStreamingTracker } from '@qd/core/stores/streaming.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { sessionEvents } from './sessionEvents.ts';

/** A session whose events come from here and go into the app's real stores. */
export function createSession({ rows: rowsStore, streaming }: AppStores, sessionId: string) {
  const tracker = createStreamingTracker();
  const deriver = new TimelineDeriver();

  /** With all runs unfolded: the most that the list may have to show. */
  const rows = () =>
    deriver
      .rows()
      .map((row): TimelineRow => (row.kind === 'runHead' ? { ...row, forceOpen: true } : row));
  const show = (shown: readonly TimelineRow[] = rows()) =>
    setSessionRows(rowsStore, sessionId, shown);

  return {
    rows,
    show,
    load(rowCount: number): void {
      deriver.append(sessionEvents(sessionId, rowCount));
      show();
    },
    /** The next piece of an answer. */
    write(messageId: string, text: string): void {
      const payload = { role: 'assistant', message_id: messageId, delta: true, text };
      const streamed = [{ type: 'message', payload }];
      applyStreamingEvents(streaming, sessionId, tracker, [], streamed, Date.now());
    },
    store(messageId: string, text: string): void {
      const event: PersistedEvent = {
        session_id: sessionId,
        seq: deriver.maxSeq + 1,
        type: 'message',
        payload: { role: 'assistant', message_id: messageId, text },
        created_at: new Date().toISOString(),
      };
      deriver.append([event]);
      show();
      applyStreamingEvents(streaming, sessionId, tracker, [event], [], Date.now());
    },
    drop: () => removeSessionRows(rowsStore, sessionId),
  };
}
