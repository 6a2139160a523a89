import { RELAY_DIRECT_TTL_MS, type DesktopRoute, type RouteMemory } from '../api/desktopRoute.ts';
import type { Scheduler, TimerHandle } from '../runtime.ts';

export interface RelayWatchOptions {
  workspaceId: string;
  memory: Pick<RouteMemory, 'markDirect'>;
  clock: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'>;
  emit?: (event: DesktopRouteEvent) => void;
  /** The desktop has to be opened again; the memory then asks for the direct route. */
  onFallback: (reason: string) => void;
  /** How long a relayed desktop may take to report anything. */
  timeoutMs?: number;
  minFallbackIntervalMs?: number;
}

export type DesktopRouteEvent =
  | {
      event: 'desktop_route_fallback';
      workspace_id: string;
      /** `status_timeout`, or the reason that the desktop gave. */
      reason: string;
      elapsed_ms: number;
    }
  | {
      event: 'desktop_route_ready';
      workspace_id: string;
      route: DesktopRoute;
      open_to_ready_ms: number;
      fallback_reason?: string;
    };

/** Told by the view what happens to one desktop. */
export interface RelayWatch {
  /** The view begins to open the desktop. */
  opening: () => void;
  linked: (link: { route?: DesktopRoute }) => void;
  /** The view has loaded the desktop's frame anew. */
  rearm: () => void;
  /** The desktop has reported something. */
  status: () => void;
  ready: () => void;
  /** Whether the watch deals with the failure; otherwise the view shows it. */
  unavailable: (reason: unknown) => boolean;
  /** Whether the desktop has yet to report anything. */
  pending: () => boolean;
  route: () => DesktopRoute | undefined;
  stop: () => void;
}

/** The user waits for one desktop, by whichever route. */
interface Opening {
  startedAt: number;
  /** Why the relay was given up. */
  fallbackReason?: string;
  isReadyReported?: boolean;
}

/**
 * Notices when a cloud server's desktop can't be reached through the service's relay, and has it
 * opened directly instead.
 */
export function createRelayWatch(options: RelayWatchOptions): RelayWatch {
  const { workspaceId, memory, clock, emit, onFallback, timeoutMs = 15_000 } = options;
  const { minFallbackIntervalMs = RELAY_DIRECT_TTL_MS } = options;
  let route: DesktopRoute | undefined;
  let timer: TimerHandle | undefined;
  let armedAt: number | undefined;
  let opening: Opening | undefined;
  let lastFallbackAt = -Infinity;
  /** The next opening goes on with the attempt that fell back. */
  let isContinuing = false;

  const sinceOpening = () => Math.max(0, clock.now() - (opening?.startedAt ?? clock.now()));

  function disarm(): void {
    clock.clearTimeout(timer);
    timer = undefined;
  }

  function arm(): void {
    disarm();
    if (route !== 'relay') return;
    armedAt = clock.now();
    timer = clock.setTimeout(() => fallBack('status_timeout'), timeoutMs);
  }

  function fallBack(reason: string): boolean {
    disarm();
    if (route !== 'relay' || clock.now() - lastFallbackAt < minFallbackIntervalMs) return false;
    lastFallbackAt = clock.now();
    memory.markDirect(workspaceId);
    // A desktop that had been up starts a new measurement with its last reload.
    if (opening?.isReadyReported && armedAt !== undefined) opening = { startedAt: armedAt };
    if (opening) opening.fallbackReason = reason;
    route = undefined;
    isContinuing = true;
    emit?.({
      event: 'desktop_route_fallback',
      workspace_id: workspaceId,
      reason,
      elapsed_ms: sinceOpening(),
    });
    onFallback(reason);
    return true;
  }

  return {
    opening() {
      disarm();
      route = undefined;
      if (!isContinuing || !opening) opening = { startedAt: clock.now() };
      isContinuing = false;
    },
    linked(link) {
      route = link.route ?? 'direct';
      arm();
    },
    rearm: arm,
    status: disarm,
    ready() {
      disarm();
      if (!opening || opening.isReadyReported || route === undefined) return;
      opening.isReadyReported = true;
      const { fallbackReason } = opening;
      emit?.({
        event: 'desktop_route_ready',
        workspace_id: workspaceId,
        route,
        open_to_ready_ms: sinceOpening(),
        ...(fallbackReason && { fallback_reason: fallbackReason }),
      });
    },
    unavailable: (reason) =>
      typeof reason === 'string' && reason.startsWith('relay_') && fallBack(reason),
    pending: () => timer !== undefined,
    route: () => route,
    stop() {
      disarm();
      isContinuing = false;
    },
  };
}
