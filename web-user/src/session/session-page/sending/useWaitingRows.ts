import { selectOutbox } from '@qd/core/realtime/outboxItems.ts';
import { localRowKey, rowKey, type TimelineRow } from '@qd/core/timeline/rows.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { isWaiting } from './waitingMessages.ts';

const NO_ROWS: readonly TimelineRow[] = [];

/** Says below a message that waits for the cloud server what it waits for. */
export function useWaitingRows(sessionId: string, projectName: string): readonly TimelineRow[] {
  const { outbox } = useAppServices();
  const clientMsgId = useStore(
    outbox.store,
    (state) => selectOutbox(sessionId)(state).find(isWaiting)?.clientMsgId,
  );
  return useMemo(() => {
    if (clientMsgId === undefined) return NO_ROWS;
    const turnId = localRowKey(clientMsgId);
    const key = rowKey(turnId, 'status', 'waking');
    return [{ key, kind: 'status', turnId, variant: 'env', text: projectName }];
  }, [clientMsgId, projectName]);
}
