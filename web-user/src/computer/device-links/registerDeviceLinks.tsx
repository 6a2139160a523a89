/*
 * Connects this folder's features to the app: a bus handler, two slots in the session view and a
 * hook for folder access. Little is loaded at the start; the log, the recovery card and the folder
 * question are imported when they are first needed. Each registration hands back an undo, and the
 * caller gets one function that takes everything back.
 */
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { Suspense } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { latePart, loadCode, NothingMissing } from '#app/late-parts/index.ts';
import { ExecAuthWatcher } from './ExecAuthWatcher.tsx';

const RunConnectionCard = latePart(
  async () => (await import('./connection/RunConnectionCard.tsx')).RunConnectionCard,
  NothingMissing,
);

const canRunLocal = (caps: PlatformCaps) => caps.canRunLocal;

/** Links sessions in the cloud to this computer, and shows what machines did for them. Returns the undo. */
export function registerDeviceLinks(app: AppServices): () => void {
  const { registries, platform, bus } = app;
  const { helper } = platform;
  const undos = [
    bus.handle('localrun.openExecLog', async (machine) => {
      const { openExecLog } = await loadCode(() => import('./log/openExecLog.tsx'));
      await openExecLog(app, machine);
    }),
  ];
  // Both slots hand the helper to their components, so without one just the log handler is
  // registered.
  if (helper) {
    undos.push(
      registries.slots.register({
        id: 'localrun.execAuth',
        slot: 'session.runLocation',
        when: canRunLocal,
        // The key makes React mount a new watcher for another session, so no state passes from one
        // session to the next.
        render: ({ session }) => (
          <ExecAuthWatcher key={session.session_id} session={session} helper={helper} />
        ),
      }),
      registries.slots.register({
        id: 'localrun.execRecovery',
        slot: 'timeline.notice',
        when: canRunLocal,
        render: ({ session }) => (
          <Suspense>
            <RunConnectionCard key={session.session_id} session={session} helper={helper} />
          </Suspense>
        ),
      }),
    );
  }
  return joinUndos(undos);
}

/** Lets tasks on this computer ask for the folder of their project. Returns the undo. */
export function registerFolderAccess(app: AppServices): () => void {
  const { localRun } = app.platform;
  // The platform may lack `localRun` or this hook; the caller then still gets an undo, one that
  // does nothing.
  const undo = localRun?.onFolderAuthRequired?.(async ({ projectId }) => {
    const { askFolderAccess } = await loadCode(() => import('./folder/askFolderAccess.tsx'));
    return askFolderAccess(app, { projectId, origin: 'local_run' });
  });
  return undo ?? (() => {});
}
