import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connection/connectionInfo.ts';
import type { SessionSubscriptionHandlers } from '@qd/core/realtime/subscription/subscription.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { vi } from 'vitest';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { fakePlatform } from './fakePlatform.ts';

export interface FakeSessionAppOptions {
  /** What the service answers, by operation. A function may fail or take its time. */
  answers?: Record<string, (body: Record<string, unknown>) => unknown>;
  /** The events of session `s1` in the local cache. */
  cached?: readonly PersistedEvent[];
}

/** An app whose service and realtime connection do only what the test says. */
export function startFakeSessionApp({ answers = {}, cached = [] }: FakeSessionAppOptions = {}) {
  const scheduler = createFakeScheduler();
  const states = createListeners<SocketEvent>();
  const statuses = createListeners<ConnectionStatus>();
  const followed = new Map<string, SessionSubscriptionHandlers>();

  const realtime = {
    connectionStatus: 'open',
    open: () => {},
    subscribeProjects: () => {},
    onStatusChange: statuses.add,
    onAnySessionState: states.add,
    onUserEvent: () => () => {},
    historyWindow: () => ({ minSeq: null, hasMoreBefore: false }),
    markRead: () => {},
    resync: vi.fn(async () => {}),
    subscribeSession: vi.fn<RealtimeClient['subscribeSession']>((id, _sinceSeq, handlers) => {
      followed.set(id, handlers);
      return () => followed.delete(id);
    }),
  };
  const call = vi.fn(async (operation: string, body: Record<string, unknown>) => {
    const answer = answers[operation];
    if (answer) return answer(body);
    return operation === 'session.GetSession' ? fakeSession(body) : {};
  });
  const services = { call, socket: () => realtime } as unknown as Services;
  const storage = createFakeStorage({ sessionCache: { s1: { v: 1, events: cached } } });
  const app = createAppServices(services, fakePlatform({ storage }), { scheduler });

  /** Delivers events of session `s1`, live unless they are called a backfill. */
  async function deliver(events: readonly PersistedEvent[], backfill = false): Promise<void> {
    for (const event of events) followed.get('s1')?.onPersistent(event, { backfill });
    await scheduler.advance(16);
  }

  /** Delivers what the service never stores, such as the words that an agent is writing. */
  async function stream(...events: SocketEvent[]): Promise<void> {
    for (const event of events) followed.get('s1')?.onEphemeral?.(event);
    await scheduler.advance(16);
  }

  return {
    app,
    services,
    scheduler,
    realtime,
    /** Tells of a session's state. */
    emitState: states.emit,
    /** Tells of the realtime connection. */
    emitStatus: statuses.emit,
    /** The ids of the sessions that are followed now. */
    followedIds: () => [...followed.keys()],
    deliver,
    stream,
    backfill: async (...events: PersistedEvent[]): Promise<void> => {
      await deliver(events, true);
      followed.get('s1')?.onBackfillDone?.({ delivered: events.length });
    },
    /** What the service was asked, for one operation. */
    bodiesOf: (operation: string) =>
      call.mock.calls.filter(([id]) => id === operation).map(([, body]) => body),
  };
}
