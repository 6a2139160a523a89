import { selectOutbox } from '@qd/core/realtime/outboxItems.ts';
import { selectLocalNotes } from '@qd/core/stores/approvals.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { pendingOutboxRows } from '../user/outboxRows.ts';
import { createLocalNotes } from './localNotes.ts';
import { useWakeNote } from './useWakeNote.ts';

export interface OwnRowsOptions {
  sessionId: string;
  /** What the service has stored. */
  allRows: readonly TimelineRow[];
  /** The same without what is folded away. */
  rows: readonly TimelineRow[];
  /** What only the page knows of. */
  localRows: readonly TimelineRow[];
}

/** Adds to a session's rows what the service doesn't know, or not yet. */
export function useOwnRows({ sessionId, allRows, rows, localRows }: OwnRowsOptions) {
  const { stores, outbox } = useAppServices();
  const unsent = useStore(outbox.store, selectOutbox(sessionId));
  const pending = useMemo(
    () =>
      pendingOutboxRows(
        allRows,
        unsent.filter(({ joinsQueue }) => !joinsQueue),
      ),
    [allRows, unsent],
  );
  const notes = useStore(stores.approvals, selectLocalNotes(sessionId));
  const placed = useWakeNote({ rows, pending, local: localRows });
  const [withLocalNotes] = useState(createLocalNotes);

  return {
    rows: useMemo(() => withLocalNotes(placed.rows, notes), [withLocalNotes, placed.rows, notes]),
    /** What stands at the end, behind what the agent is writing. */
    after: useMemo(
      () => (localRows.length > 0 ? [...placed.pending, ...localRows] : placed.pending),
      [placed.pending, localRows],
    ),
  };
}
