import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useEffect, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { markRecovered } from '../notes/recoveredErrors.ts';
import type { NotesContextValue, NotesEnv } from '../rows/rowContexts.ts';
import { lastTurnEnd, trailingError } from '../transcriptEnd.ts';
import { renewTimer } from './renewTimer.ts';

/** What notes and errors can do, and which error is the one to retry. */
export function useNotes(
  sessionId: string,
  rows: readonly TimelineRow[],
  isSessionActive: boolean,
  notes: NotesEnv | undefined,
): NotesContextValue {
  const { api } = useAppServices();
  const errorKey = useMemo(() => trailingError(rows)?.key, [rows]);
  const hasEndedWell = useMemo(() => lastTurnEnd(rows) === 'done', [rows]);
  const retryKey = isSessionActive ? undefined : errorKey;
  const recovered = !isSessionActive && errorKey === undefined && hasEndedWell;

  useEffect(() => {
    if (recovered) markRecovered(sessionId);
  }, [sessionId, recovered, rows]);

  return useMemo(
    () => ({
      ...notes,
      renewTimer: (taskId: string) => renewTimer(api, sessionId, taskId),
      retryKey,
      recovered,
    }),
    [notes, api, sessionId, retryKey, recovered],
  );
}
