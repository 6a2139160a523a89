/*
 * Runs the port's scan, then asks which of the sessions found have been imported already. Ids from
 * that lookup and ids that the caller reports through markImported end up in one set, which only
 * grows, so a row counts as imported whichever way it became known.
 */
import type { LocalImportPort } from '@qd/core/platform/localImport.ts';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { fillClaudeCwd } from './localSessions.ts';
import { lookupImported } from './lookupImported.ts';

const NO_IDS: ReadonlySet<string> = new Set();

/** What other tools have left on this computer, and which of it has been imported. */
export function useLocalSessions({ scan }: LocalImportPort) {
  const { call } = useAppServices().api;
  const { data: list, error, loading, reload } = useAsyncData(scan, [scan]);
  const [importedIds, setImportedIds] = useState(NO_IDS);

  const markImported = useCallback((ids: Iterable<string>) => {
    setImportedIds((known) => new Set([...known, ...ids]));
  }, []);

  useEffect(() => {
    if (!list) return undefined;
    const leaving = new AbortController();
    lookupImported(list.sessions, call, leaving.signal).then(
      (chats) => {
        // An answer for a list that has since been replaced is dropped. An empty one is skipped
        // too, as a new set would render again for nothing.
        if (!leaving.signal.aborted && chats.size > 0) markImported(chats.keys());
      },
      () => {
        // They stay listed. The service refuses what it has already.
      },
    );
    return () => leaving.abort();
  }, [list, call, markImported]);

  const sessions = useMemo(() => list && fillClaudeCwd(list.sessions), [list]);
  return { list, sessions, error, loading, reload, importedIds, markImported };
}
