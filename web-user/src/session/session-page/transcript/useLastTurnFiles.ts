import type { SessionDiffResponse } from '@qd/contracts/diff.ts';
import type { Session } from '@qd/contracts/session.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useStore } from '#app/useStore.ts';
import { toolKindOf, type FileDiff } from '../../timeline/index.ts';

export interface LastTurnFilesOptions {
  session: Session | undefined;
  historyReady: boolean;
  /** Counts the finished turns. */
  turnEnds: number;
}

/** What the last turn has changed in the project, asked for again whenever that may be more. */
export function useLastTurnFiles(options: LastTurnFilesOptions): readonly FileDiff[] | undefined {
  const { session, historyReady, turnEnds } = options;
  const { api, stores } = useAppServices();
  const sessionId = session?.session_id ?? '';
  const editCount = useStore(stores.rows, (state) => lastTurnEdits(selectRows(sessionId)(state)));
  const hasEdited = useMemo(
    () => historyReady && selectRows(sessionId)(stores.rows.getState()).some(finishedEdits),
    [historyReady, sessionId, stores],
  );
  const isAsked =
    session !== undefined && !session.standalone && (turnEnds + editCount > 0 || hasEdited);

  const { data } = useAsyncData(async (): Promise<readonly FileDiff[] | undefined> => {
    if (!isAsked) return undefined;
    const request = { session_id: sessionId, range: 'last_turn' };
    const { files = [] } = await api.call<SessionDiffResponse>('project.SessionDiff', request);
    return files.map(({ path, patch = '' }) => ({ path, patch }));
  }, [api, sessionId, isAsked, turnEnds, editCount]);
  return data;
}

/** Looks at the rows of the last turn only, however long the chat is. */
function lastTurnEdits(rows: readonly TimelineRow[]): number {
  const turnId = rows.at(-1)?.turnId;
  let count = 0;
  for (let index = rows.length - 1; index >= 0 && rows[index]?.turnId === turnId; index -= 1) {
    count += finishedEdits(rows[index]!);
  }
  return count;
}

function finishedEdits(row: TimelineRow): number {
  if (row.kind !== 'actionGroup') return 0;
  return row.tools.filter((tool) => tool.phase === 'finished' && toolKindOf(tool) === 'edit')
    .length;
}
