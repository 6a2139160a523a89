import type { RealtimeClient } from '@qd/core/realtime/client.ts';

/** An open connection over which nothing comes, except by what `fields` put in place of its own. */
export function fakeRealtime(fields: Partial<RealtimeClient> = {}): RealtimeClient {
  const follow = () => () => {};
  const realtime = {
    ...{ connectionStatus: 'open', open() {}, subscribeProjects() {} },
    ...{ onStatusChange: follow, onUserEvent: follow, onAnySessionState: follow },
    ...fields,
  };
  return realtime as unknown as RealtimeClient;
}
