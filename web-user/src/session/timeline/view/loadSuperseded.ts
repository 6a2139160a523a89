import type { PersistedEvent } from '@qd/contracts/events.ts';
import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import type { AppServices } from '#app/appServices.ts';

const PAGE_SIZE = 1000;
const MAX_PAGES = 20;

/** The rows of what an edit discarded: the events from one seq up to another, which stays. */
export async function loadSuperseded(
  api: AppServices['api'],
  sessionId: string,
  fromSeq: number,
  newSeq: number,
): Promise<readonly TimelineRow[]> {
  const events: PersistedEvent[] = [];
  let cursor = fromSeq - 1;
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const { messages, has_more: hasMore } = await api.call('messaging.FetchMessages', {
      session_id: sessionId,
      since_seq: cursor,
      limit: PAGE_SIZE,
      include_superseded: true,
    });
    events.push(...messages);
    cursor = messages.at(-1)?.seq ?? newSeq;
    if (!hasMore || cursor >= newSeq) break;
  }

  const deriver = new TimelineDeriver();
  deriver.append(
    events
      .filter((event) => event.seq >= fromSeq && event.seq < newSeq && !isSupersedingMark(event))
      // Without the mark they fold like any others.
      .map(({ superseded_by_seq: _mark, ...event }) => event),
  );
  return deriver.rows();
}

function isSupersedingMark({ type, payload }: PersistedEvent): boolean {
  return (
    type === 'status' && (payload as { status?: string } | null)?.status === 'messages_superseded'
  );
}
