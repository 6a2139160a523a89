import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { AbortSignalLike } from '@qd/core/runtime.ts';
import type { WebSessionClient } from '../platform/auth/webSession.ts';
import type { Signal } from './signal.ts';
import type { UserEventRouter } from './userEvents.ts';

/** How the interface talks to the service. One for each time that the interface is mounted. */
export interface Services {
  call: ApiCall;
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

/** Calls an operation of the service by its id, as in `session.GetSession`. */
export type ApiCall = <Answer>(
  operationId: string,
  request?: object,
  options?: CallOptions,
) => Promise<Answer>;

export interface CallOptions {
  signal?: AbortSignalLike;
  /** The request may outlive the page. */
  keepalive?: boolean;
  idempotencyKey?: string;
  /** By default, only reads are tried again. */
  retry?: boolean;
  /** False: never try again after RATE_LIMITED. */
  retryRateLimited?: boolean;
}

/** The service refused an operation for want of a paid plan. */
export interface PlanRequiredEvent {
  op: string;
  reason?: string;
  planId?: string;
}
