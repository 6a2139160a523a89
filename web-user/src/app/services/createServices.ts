import type { Fetch } from '@qd/browser/http.ts';
import type { PlanRequiredEvent } from '@qd/core/api/planGate.ts';
import type { ApiAuth } from '@qd/core/platform/auth.ts';
import type { PowerPort } from '@qd/core/platform/ports.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import { realtimeUrlOf } from '@qd/core/realtime/realtimeUrl.ts';
import type { Scheduler, SocketFactory } from '@qd/core/runtime.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { webDeviceId } from '../platform/auth/deviceId.ts';
import { createWebSessionClient, type WebSessionClient } from '../platform/auth/webSession.ts';
import { tellLineIsBack } from './askAgain.ts';
import {
  createPageApi,
  withLineCheck,
  withModelChoiceRejected,
  withPlanRequiredSignal,
} from './apiCall.ts';
import { watchLiveness } from './liveness.ts';
import { createMemoryTokenAuth } from './memoryTokenAuth.ts';
import { onReconnect } from './onReconnect.ts';
import { createPageRealtime, pageRealtimeUrl } from './realtime.ts';
import type { Services } from './services.ts';
import { createSafeSignal, createSignal } from './signal.ts';
import { serverHostOf } from './siteHosts.ts';
import { bridgeUserEvents, createUserEventRouter } from './userEvents.ts';

export interface ServicesOptions {
  /** Empty for the page's own origin. */
  apiBase?: string;
  /** Without it, the realtime socket is looked for beside the API. */
  wsUrl?: string;
  clientVersion?: string;
  auth?: ApiAuth;
  deviceId?: () => string;
  power?: PowerPort;
  webAuth?: WebSessionClient;
  fetchImpl?: Fetch;
  socketFactory?: SocketFactory;
  scheduler?: Scheduler;
}

export function createServices({
  apiBase = '',
  wsUrl,
  clientVersion = 'web-user/0.1.0',
  deviceId = webDeviceId,
  power,
  fetchImpl,
  socketFactory,
  scheduler,
  ...options
}: ServicesOptions = {}): Services {
  const baseUrl = apiBase.replace(/\/$/, '');
  const webAuth = options.webAuth ?? createWebSessionClient({ baseUrl, fetchImpl });
  const stops: (() => void)[] = [];
  const stop = joinUndos(stops);
  const auth = shareSignIn(options.auth ?? createMemoryTokenAuth(webAuth), stops);

  const planRequired = createSignal<PlanRequiredEvent>();
  const modelChoiceRejected = createSafeSignal<string | undefined>();
  const api = createPageApi({ baseUrl, auth, fetchImpl });
  const call = withModelChoiceRejected(
    withPlanRequiredSignal(
      withLineCheck(api.call, () => realtime),
      planRequired,
    ),
    modelChoiceRejected,
  );

  const realtimeUrl = () =>
    wsUrl ?? (apiBase ? realtimeUrlOf(apiBase) : pageRealtimeUrl(window.location));
  const userEvents = createUserEventRouter();
  let realtime: RealtimeClient | undefined;
  if (typeof document !== 'undefined') stops.push(watchLiveness(() => realtime, power));

  function socket(): RealtimeClient {
    if (!realtime) {
      realtime = createPageRealtime({
        url: realtimeUrl(),
        baseUrl,
        call,
        auth,
        deviceId: deviceId(),
        clientVersion,
        fetchImpl,
        socketFactory,
        scheduler,
      });
      stops.push(
        bridgeUserEvents(realtime, userEvents),
        onReconnect(realtime, () => {
          api.sendAgain();
          tellLineIsBack();
        }),
      );
    }
    return realtime;
  }

  function dispose(): void {
    stop();
    realtime?.close();
    realtime = undefined;
  }

  return {
    call,
    socket,
    auth: webAuth,
    userEvents,
    planRequired,
    modelChoiceRejected,
    server: serverHostOf(realtimeUrl),
    dispose,
  };
}

/**
 * The sign-in as API client and realtime client share it: whoever asks for a refresh while one runs
 * gets its answer. Subscriptions to the sign-in, which outlives these services, go to `stops`.
 */
function shareSignIn(auth: ApiAuth, stops: (() => void)[]): ApiAuth {
  const { onChange } = auth;
  let refreshing: Promise<boolean> | undefined;

  return {
    // Changes with the sign-in.
    get mode() {
      return auth.mode;
    },
    getToken: auth.getToken,
    refresh(failed, cause) {
      refreshing ??= auth
        .refresh(failed, cause)
        .catch(() => false)
        .finally(() => {
          refreshing = undefined;
        });
      return refreshing;
    },
    onUnauthenticated: auth.onUnauthenticated,
    onChange:
      onChange &&
      ((listener) => {
        const stop = onChange(listener);
        stops.push(stop);
        return stop;
      }),
  };
}
