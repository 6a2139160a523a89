import type { EffectiveCapabilities } from '@qd/contracts/capabilities.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import { createAskAgain, pauseAfter } from '#app/services/askAgain.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';

/** Changes of sessions come in bursts, and count together. */
const CAPABILITY_DEBOUNCE_MS = 3_000;
export const CAPABILITY_MAX_AGE_MS = 30_000;

export interface CapabilitySnapshot {
  /** Absent until loaded, and after a refusal. */
  items?: readonly EffectiveCapabilities[];
  loading: boolean;
  failed: boolean;
}

export const EMPTY_CAPABILITY_SNAPSHOT: CapabilitySnapshot = { loading: false, failed: false };

/**
 * What the agents of one workspace can do, shared by all screens.
 *
 *   empty → loading → loaded ⇄ failed
 */
export interface CapabilityCache {
  getSnapshot: () => CapabilitySnapshot;
  subscribe: (listener: () => void) => () => void;
  /** Loads unless what is there is fresh enough. */
  ensureFresh: () => void;
  /** Loads now, or soon after the last load began. */
  requestCapabilities: (immediate: boolean) => void;
}

type Call = ApiClient['call'];

/** The caches go with the services whose `call` they use. */
const cachesOf = onePer((_call: Call) => new Map<string, CapabilityCache>());

export function capabilityCache(call: Call, workspaceId: string): CapabilityCache {
  const caches = cachesOf(call);
  const cache = caches.get(workspaceId) ?? createCapabilityCache(call, workspaceId);
  caches.set(workspaceId, cache);
  return cache;
}

export function createCapabilityCache(
  call: Call,
  workspaceId: string,
  scheduler: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'> = sharedScheduler(),
): CapabilityCache {
  const changes = createListeners<void>();
  const again = createAskAgain(scheduler, () => void fetchCapabilities());
  let snapshot = EMPTY_CAPABILITY_SNAPSHOT;
  let startedAt = -Infinity;
  let settledAt = -Infinity;
  let isRunning = false;
  /** Asked for again while a load ran, which may have come too early to know. */
  let isDirty = false;
  let timer: TimerHandle | undefined;

  function publishCapabilities(next: CapabilitySnapshot): void {
    if (deepEqual(next, snapshot)) return;
    snapshot = next;
    changes.emit();
  }

  async function fetchCapabilities(): Promise<void> {
    if (isRunning) {
      isDirty = true;
      return;
    }
    isRunning = true;
    isDirty = false;
    startedAt = scheduler.now();
    if (!snapshot.items) publishCapabilities({ ...snapshot, loading: true });
    publishCapabilities(await load());
    isRunning = false;
    settledAt = scheduler.now();
    if (isDirty) await fetchCapabilities();
  }

  async function load(): Promise<CapabilitySnapshot> {
    try {
      const { items = [] } = await call('catalog.GetEffectiveCapabilities', {
        workspace_id: workspaceId,
      });
      again.done();
      return { items, loading: false, failed: false };
    } catch (error) {
      again.failed(error);
      // A lost answer says nothing of the agents, and is asked for again.
      if (pauseAfter(error, 0) !== undefined) return { ...snapshot, failed: true };
      // What was known may no longer hold, and nothing is offered on a guess.
      return { loading: false, failed: true };
    }
  }

  function requestCapabilities(immediate: boolean): void {
    const waitMs = immediate ? 0 : startedAt + CAPABILITY_DEBOUNCE_MS - scheduler.now();
    if (waitMs > 0) {
      timer ??= scheduler.setTimeout(() => requestCapabilities(true), waitMs);
      return;
    }
    scheduler.clearTimeout(timer);
    timer = undefined;
    void fetchCapabilities();
  }

  return {
    getSnapshot: () => snapshot,
    subscribe: changes.add,
    ensureFresh() {
      const isFresh = scheduler.now() - settledAt <= CAPABILITY_MAX_AGE_MS;
      if (!isRunning && (!snapshot.items || !isFresh)) requestCapabilities(true);
    },
    requestCapabilities,
  };
}
