import { SESSION_TIMER_ID_PREFIX } from '@qd/core/domain/timers/sessionTimers.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';

/** How many rows of a chat come from its timers. One more means that a timer has changed or fired. */
export function useTimerRowCount(sessionId: string): number {
  const { rows } = useAppServices().stores;
  return useStore(rows, (state) => countTimerRows(selectRows(sessionId)(state)));
}

// The store changes far more often than these rows: with other chats, and with each height measured
// while the user scrolls.
const counts = new WeakMap<readonly TimelineRow[], number>();

function countTimerRows(rows: readonly TimelineRow[]): number {
  let count = counts.get(rows);
  if (count === undefined) {
    count = rows.filter(isOfTimer).length;
    counts.set(rows, count);
  }
  return count;
}

function isOfTimer(row: TimelineRow): boolean {
  if (row.kind === 'status') return row.timer !== undefined;
  return row.kind === 'user' && row.clientMsgId?.startsWith(SESSION_TIMER_ID_PREFIX) === true;
}
