import type { CommandBus } from '@qd/core/commands/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import type { SidebarSync } from './sidebarSync.ts';

export interface SidebarBusOptions {
  bus: Pick<CommandBus, 'handle'>;
  sync: Pick<SidebarSync, 'markSeen' | 'delta' | 'model'>;
}

/** Lets the rest of the app tell the sidebar what was read and what is new. Returns the undo. */
export function bindSidebarBus({ bus, sync }: SidebarBusOptions): () => void {
  function areListed(ids: readonly string[]): boolean {
    const { pinned, all } = sync.model();
    const listed = new Set([...pinned, ...all].map(({ session_id }) => session_id));
    return ids.every((id) => listed.has(id));
  }

  return joinUndos([
    bus.handle('session.seen', ({ sessionId, seq }) => sync.markSeen(sessionId, seq)),
    bus.handle('sidebar.refresh', ({ sessionIds }) =>
      sessionIds?.length && areListed(sessionIds) ? undefined : sync.delta(),
    ),
  ]);
}
