import { createListeners } from '@qd/core/listeners.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connection/connectionInfo.ts';
import { expect, it, vi } from 'vitest';
import { onReconnect } from './onReconnect.ts';

it.each([
  { connectionStatus: 'closed', changes: ['connecting', 'open'], times: 0 },
  { connectionStatus: 'open', changes: ['reconnecting', 'open'], times: 1 },
  // Opened while the connection is lost.
  { connectionStatus: 'reconnecting', changes: ['open'], times: 1 },
] as const)('calls back $times times from $connectionStatus on', (facts) => {
  const statuses = createListeners<ConnectionStatus>();
  const callback = vi.fn();
  const { connectionStatus, changes, times } = facts;
  onReconnect({ connectionStatus, onStatusChange: statuses.add }, callback);
  for (const status of changes) statuses.emit(status);
  expect(callback).toHaveBeenCalledTimes(times);
});
