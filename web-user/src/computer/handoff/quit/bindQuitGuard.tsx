import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import type { QuitReply } from './QuitMoveDialog.tsx';

/** Lets the user decide what becomes of tasks on this computer when the app is to quit. Returns the undo. */
export function bindQuitGuard(app: AppServices): () => void {
  const { localRun, helper } = app.platform;
  const replyQuit = localRun?.replyQuit;
  if (!helper || !replyQuit) return () => {};
  let isAsking = false;

  async function ask(sessionIds: readonly string[]): Promise<QuitReply> {
    const [{ QuitMoveDialog }, { quitMoveDeps }] = await Promise.all([
      import('./QuitMoveDialog.tsx'),
      import('./moveLocalTasks.ts'),
    ]);
    const deps = quitMoveDeps(app, helper!);
    const action = await askInDialog<QuitReply>(app, (answer) => (
      <QuitMoveDialog sessionIds={sessionIds} deps={deps} onReply={answer} />
    ));
    // The user has signed out instead.
    return action ?? 'cancel';
  }

  const undo = localRun.onQuitRequested?.(({ sessionIds }) => {
    if (isAsking || sessionIds.length === 0) return;
    isAsking = true;
    void ask(sessionIds)
      // Without the question the host waits for the tasks.
      .catch((): QuitReply => 'whenDone')
      .then((action) => {
        isAsking = false;
        replyQuit(action);
      });
  });
  return undo ?? (() => {});
}
