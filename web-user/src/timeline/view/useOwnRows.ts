import { selectLocalNotes } from '@qd/core/stores/approvals.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo, useState } from 'react';
import { useAppServices } from '../../app/AppServicesProvider.tsx';
import { useStore } from '../../app/useStore.ts';
import { createLocalNotes } from './localNotes.ts';
import { createWakeNote } from './wakeNote.ts';

const NO_ROWS: readonly TimelineRow[] = [];

export interface OwnRowsOptions {
  sessionId: string;
  /** What the service has stored, without what is folded away. */
  rows: readonly TimelineRow[];
  /** What only the page knows of. */
  localRows: readonly TimelineRow[];
}

/** Adds to a session's rows what the service doesn't know, or not yet. */
export function useOwnRows({ sessionId, rows, localRows }: OwnRowsOptions) {
  const { stores } = useAppServices();
  const notes = useStore(stores.approvals, selectLocalNotes(sessionId));
  const [withWakeNote] = useState(() => createWakeNote());
  const [withLocalNotes] = useState(createLocalNotes);

  return useMemo(() => {
    const placed = withWakeNote({ rows, pending: NO_ROWS, local: localRows });
    return {
      rows: withLocalNotes(placed.rows, notes),
      /** What stands at the end, behind what the agent is writing. */
      after: localRows.length > 0 ? [...placed.pending, ...localRows] : placed.pending,
    };
  }, [rows, localRows, notes, withWakeNote, withLocalNotes]);
}
