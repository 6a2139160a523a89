import { useLayoutEffect } from 'react';
import { useLocation, useNavigationType } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  isTaskAt,
  taskState,
  usePendingNew,
  useShellActions,
  type PendingNewTask,
} from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { returnToDraft } from '../unsentDraft.ts';

/**
 * The task that was sent in this visit of the page, or to which the user has come back. Any other way
 * here, such as "New chat", leads to a page without one: what is being sent goes on by itself, and what
 * couldn't be sent stands in the composer again.
 */
export function useTaskInView(): PendingNewTask | null {
  const app = useAppServices();
  const { user_id: userId } = useWorkspace().user;
  const { pendingNew } = useShellActions();
  const task = usePendingNew();
  const location = useLocation();
  const isStepBack = useNavigationType() === 'POP';
  const isFromLastPage = task !== null && task.visit === undefined;

  useLayoutEffect(() => {
    const now = pendingNew.get();
    if (!now || isTaskAt(now, location)) return;
    const { task: wanted } = (location.state ?? {}) as Partial<ReturnType<typeof taskState>>;
    const isWanted = wanted === now.clientMsgId || (isFromLastPage && isStepBack);
    if (isWanted && now.home === location.pathname) {
      pendingNew.set({ ...now, visit: location.key });
    } else if (now.status === 'failed') {
      if (!now.fromHeld) returnToDraft(app, userId, now);
      pendingNew.set(null);
    }
  }, [app, userId, pendingNew, location, isFromLastPage, isStepBack]);

  return task && isTaskAt(task, location) ? task : null;
}
