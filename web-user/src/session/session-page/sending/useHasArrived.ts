import { selectRows } from '@qd/core/stores/rows.ts';
import { useCallback } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { OpenChat } from '../useOpenChat.ts';

/** Tells of a text whether it is the chat's last message, or on its way there. Undefined until it can. */
export function useHasArrived({
  sessionId,
  conversation: { historyReady },
}: OpenChat): ((text: string) => boolean) | undefined {
  const { stores, outbox } = useAppServices();
  const hasArrived = useCallback(
    (text: string) => {
      const rows = selectRows(sessionId)(stores.rows.getState());
      const last = rows.findLast((row) => row.kind === 'user');
      return last?.text === text || outbox.list(sessionId).some((item) => item.text === text);
    },
    [stores, outbox, sessionId],
  );
  return historyReady ? hasArrived : undefined;
}
