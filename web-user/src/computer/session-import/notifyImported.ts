import type { CommandBus } from '@qd/core/commands/index.ts';

/** Tells the rest of the app of new chats. */
export async function notifyImported(
  bus: Pick<CommandBus, 'call'>,
  sessionIds: string[],
): Promise<void> {
  // Whoever would listen may not be there.
  await Promise.allSettled([
    bus.call('sessionImport.changed', {}),
    ...(sessionIds.length > 0 ? [bus.call('sidebar.refresh', { sessionIds })] : []),
  ]);
}
