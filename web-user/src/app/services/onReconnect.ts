import type { RealtimeClient } from '@qd/core/realtime/client.ts';

/** Calls back each time that the connection is there again after it was lost. Returns the end. */
export function onReconnect(
  realtime: Pick<RealtimeClient, 'connectionStatus' | 'onStatusChange'>,
  callback: () => void,
): () => void {
  // Whoever begins during the loss waits for its end, too.
  let wasLost = realtime.connectionStatus === 'reconnecting';
  return realtime.onStatusChange((status) => {
    if (status === 'reconnecting' || status === 'closed') wasLost = true;
    if (status !== 'open' || !wasLost) return;
    wasLost = false;
    callback();
  });
}
