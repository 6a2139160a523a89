import { computerNow, serviceNow } from '@qd/browser/serviceClock.ts';
import type { Fetch } from '@qd/browser/http.ts';
import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import { createSocketFactory } from '@qd/browser/socket.ts';
import type { FetchMessagesRequest, SocketError } from '@qd/contracts/realtime.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import type { ApiAuth, KelvaneToken } from '@qd/core/platform/auth.ts';
import { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { Scheduler, SocketFactory } from '@qd/core/runtime.ts';
import { getWebToken } from '../platform/auth/webAuthStore.ts';
import { logDiag, realtimeMetricSink, reasonOf } from './diagnostics.ts';
import { createHostCheck } from './hostCheck.ts';
import { currentActivity } from './liveness.ts';

export interface PageRealtimeOptions {
  url: string;
  baseUrl: string;
  call: ApiClient['call'];
  auth: Pick<ApiAuth, 'mode' | 'getToken' | 'refresh'>;
  deviceId: string;
  clientVersion: string;
  fetchImpl?: Fetch;
  socketFactory?: SocketFactory;
  scheduler?: Scheduler;
}

/** The page's realtime client, told how the page stands at this moment. */
export function createPageRealtime({
  baseUrl,
  call,
  auth,
  fetchImpl,
  socketFactory = createSocketFactory(),
  scheduler = createBrowserScheduler(),
  ...options
}: PageRealtimeOptions): RealtimeClient {
  // What the last handshake carried; null when a cookie signed the user in.
  let handshakeToken: KelvaneToken | null = null;

  function reportError({ code, details }: SocketError): void {
    logDiag(`realtime 连接错误帧 code=${code}${reasonOf(details)}`);
    if (code !== 'UNAUTHENTICATED') return;
    const reason = details?.reason;
    void auth.refresh(handshakeToken, typeof reason === 'string' ? { reason } : undefined);
  }

  // Asked to slow down, the realtime client lets all its sessions wait, instead of each call.
  const fetchMessages = (request: FetchMessagesRequest) =>
    call('messaging.FetchMessages', request, { retryRateLimited: false });

  const client = new RealtimeClient({
    ...options,
    runtime: { socket: socketFactory, scheduler },
    serviceNow,
    computerNow,
    async token() {
      // A host may be about to replace one that has expired.
      handshakeToken = auth.mode === 'token' ? await auth.getToken() : getWebToken();
      return handshakeToken?.access_token;
    },
    fetchSince: (sessionId, sinceSeq) =>
      fetchMessages({ session_id: sessionId, since_seq: sinceSeq, limit: 500 }),
    // A service that knows no windows answers with a page from the start: the larger, the fewer.
    fetchWindow: (sessionId, window) =>
      fetchMessages({ session_id: sessionId, ...window, limit: 1000 }),
    checkHost: createHostCheck(baseUrl, fetchImpl),
    onMetric: realtimeMetricSink,
    onConnectionError: reportError,
  });

  if (typeof document !== 'undefined') client.setActivity(currentActivity());
  if (globalThis.navigator?.onLine === false) client.setNetwork('offline');
  return client;
}

/** Where the service that serves this page listens for the realtime socket. */
export function pageRealtimeUrl({ protocol, host }: Pick<Location, 'protocol' | 'host'>): string {
  return `${protocol === 'https:' ? 'wss:' : 'ws:'}//${host}/v1/ws`;
}
