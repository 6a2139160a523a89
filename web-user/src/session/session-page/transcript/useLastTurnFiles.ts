import { selectRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useStore } from '#app/useStore.ts';
import { isFinishedEdit, type FileDiff } from '../../timeline/index.ts';
import type { SessionConversation } from '../../useSessionConversation.ts';

/** What the last turn has changed in the project, asked for again whenever that may be more. */
export function useLastTurnFiles(
  conversation: Pick<SessionConversation, 'session' | 'historyReady' | 'turnEnds'>,
): readonly FileDiff[] | undefined {
  const { session, historyReady, turnEnds } = conversation;
  const { api, stores } = useAppServices();
  const sessionId = session?.session_id ?? '';
  const editCount = useStore(
    stores.rows,
    (state) => latestEdits(selectRows(sessionId)(state)).count,
  );
  const turnBefore = useStore(
    stores.rows,
    (state) => latestEdits(selectRows(sessionId)(state)).before,
  );
  const hasEdited = useMemo(
    () => historyReady && selectRows(sessionId)(stores.rows.getState()).some(finishedEdits),
    [historyReady, sessionId, stores],
  );
  const isAsked =
    session !== undefined && !session.standalone && (turnEnds + editCount > 0 || hasEdited);

  const { data } = useAsyncData(
    async () => {
      if (!isAsked) return undefined;
      const { files = [] } = await api.call('project.SessionDiff', {
        session_id: sessionId,
        range: 'last_turn',
      });
      return files.map(({ path, patch = '' }) => ({ path, patch }));
    },
    [api, sessionId, isAsked, turnBefore],
    [turnEnds, editCount],
  );
  return data;
}

/** Of the last turn that has changed files: its changes, and the result above them, which names it. */
function latestEdits(rows: readonly TimelineRow[]): { count: number; before: string | undefined } {
  let count = 0;
  let at = rows.length - 1;
  for (; at >= 0 && !isResult(rows[at]!); at -= 1) count += finishedEdits(rows[at]!);
  // A turn that has just begun takes nothing from the one before.
  if (count === 0) at -= 1;
  while (at >= 0 && !isResult(rows[at]!)) at -= 1;
  return { count, before: rows[at]?.key };
}

const isResult = ({ kind }: TimelineRow) => kind === 'result';

function finishedEdits(row: TimelineRow): number {
  return row.kind === 'actionGroup' ? row.tools.filter(isFinishedEdit).length : 0;
}
