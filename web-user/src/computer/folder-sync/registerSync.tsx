import type { AppServices } from '#app/appServices.ts';

/** Conflicts can always be resolved: a move of a chat may be refused for them. Returns the undo. */
export function registerSync(app: AppServices): () => void {
  const undos = [
    app.bus.handle('sync.openConflicts', async ({ projectId }) => {
      const { openConflicts } = await import('./conflicts/openConflicts.tsx');
      await openConflicts(app, projectId);
    }),
  ];
  return () => {
    for (const undo of undos) undo();
  };
}
