/*
 * Loads a folder's conflicts and then their diffs, and hands the dialog the list, the diffs by
 * conflict ID and a way to drop resolved entries. The list is published before any diff is
 * fetched, so the files can be shown while their contents are still arriving. A failure to list
 * sets `error`, whereas a failed diff is stored for its own conflict only.
 */
import type { SyncConflict, SyncPort } from '@qd/core/platform/sync.ts';
import { useEffect, useState } from 'react';
import type { DiffState } from './ConflictDiffView.tsx';

export type ConflictPort = Pick<SyncPort, 'conflicts' | 'conflictDiff' | 'resolveConflict'>;

/** A folder's open conflicts, and one after the other what each is about. */
export function useConflicts(port: ConflictPort, syncFolderId: string) {
  const [conflicts, setConflicts] = useState<readonly SyncConflict[]>();
  const [error, setError] = useState<unknown>();
  const [diffs, setDiffs] = useState<Readonly<Record<string, DiffState>>>({});

  useEffect(() => {
    // Belongs to one run of the effect. It is checked after each wait, so a late answer for a
    // former folder or a closed dialog changes nothing.
    let isGone = false;
    async function load(): Promise<void> {
      const found = await port.conflicts(syncFolderId);
      if (isGone) return;
      setConflicts(found);
      for (const { conflictId } of found) {
        // Both outcomes become a state, so one failed diff doesn't end the loop for the files
        // after it.
        const state: DiffState = await port.conflictDiff(conflictId).then(
          (diff) => ({ diff }),
          (failure: unknown) => ({ error: failure }),
        );
        if (isGone) return;
        setDiffs((known) => ({ ...known, [conflictId]: state }));
      }
    }
    load().catch((failure: unknown) => {
      if (!isGone) setError(failure);
    });
    return () => {
      isGone = true;
    };
  }, [port, syncFolderId]);

  return {
    conflicts,
    error,
    diffs,
    // Only shortens the list; the diffs stay. Before the list has loaded there is nothing to
    // filter and it remains undefined.
    remove: (ids: ReadonlySet<string>) =>
      setConflicts((listed) => listed?.filter(({ conflictId }) => !ids.has(conflictId))),
  };
}
