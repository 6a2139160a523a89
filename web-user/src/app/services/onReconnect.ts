import type { RealtimeClient } from '@qd/core/realtime/client.ts';

/** Calls back each time that the connection is there again after it was lost. Returns the end. */
export function onReconnect(
  realtime: Pick<RealtimeClient, 'onStatusChange'>,
  callback: () => void,
): () => void {
  let wasLost = false;
  return realtime.onStatusChange((status) => {
    if (status === 'reconnecting' || status === 'closed') wasLost = true;
    if (status !== 'open' || !wasLost) return;
    wasLost = false;
    callback();
  });
}
