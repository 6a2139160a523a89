import { SESSION_TIMER_ID_PREFIX } from '@qd/core/domain/sessionTimers.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';

/** How many rows of a chat come from its timers. One more means that a timer has changed or fired. */
export function useTimerRowCount(sessionId: string): number {
  const { rows } = useAppServices().stores;
  return useStore(rows, (state) => selectRows(sessionId)(state).filter(isOfTimer).length);
}

function isOfTimer(row: TimelineRow): boolean {
  if (row.kind === 'status') return row.timer !== undefined;
  return row.kind === 'user' && row.clientMsgId?.startsWith(SESSION_TIMER_ID_PREFIX) === true;
}
