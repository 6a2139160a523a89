import type { ApiClient } from '@qd/core/api/client.ts';
import type { PlanRequiredEvent } from '@qd/core/api/planGate.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { WebSessionClient } from '../platform/auth/webSession.ts';
import type { Signal } from './signal.ts';
import type { UserEventRouter } from './userEvents.ts';

/** How the interface talks to the service. One for each time that the interface is mounted. */
export interface Services {
  call: ApiClient['call'];
  /** The one realtime client, made on the first call. */
  socket: () => RealtimeClient;
  /** The browser version's sign-in. */
  auth: WebSessionClient;
  userEvents: UserEventRouter;
  planRequired: Signal<PlanRequiredEvent>;
  /** Carries the agent whose model was refused, when the service named one. */
  modelChoiceRejected: Signal<string | undefined>;
  /** The host that the realtime connection goes to. */
  server?: string;
  dispose: () => void;
}
