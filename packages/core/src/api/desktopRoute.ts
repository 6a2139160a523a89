/** How long a workspace's desktop is opened directly after its relay has failed. */
export const RELAY_DIRECT_TTL_MS = 600_000;

/** How the page reaches a cloud server's live desktop. */
export type DesktopRoute = 'relay' | 'direct';

export interface RouteMemoryOptions {
  /** Epoch milliseconds. */
  now: () => number;
  ttlMs?: number;
}

/** Remembers which workspaces' desktops are to be opened around the relay. */
export interface RouteMemory {
  preference: (workspaceId: string) => 'direct' | undefined;
  /** Adds the preferred route, if there is one, to a request to open the desktop. */
  withRoute: <Request extends { workspace_id: string }>(
    request: Request,
  ) => Request & { route?: 'direct' };
  /** False when the workspace is marked already; the mark then ends when it would have. */
  markDirect: (workspaceId: string) => boolean;
}

export function createRouteMemory({
  now,
  ttlMs = RELAY_DIRECT_TTL_MS,
}: RouteMemoryOptions): RouteMemory {
  const directUntil = new Map<string, number>();

  function preference(workspaceId: string): 'direct' | undefined {
    if (now() < (directUntil.get(workspaceId) ?? 0)) return 'direct';
    directUntil.delete(workspaceId);
    return undefined;
  }

  return {
    preference,
    withRoute(request) {
      const route = preference(request.workspace_id);
      return route ? { ...request, route } : request;
    },
    markDirect(workspaceId) {
      if (preference(workspaceId)) return false;
      directUntil.set(workspaceId, now() + ttlMs);
      return true;
    },
  };
}
