import { useLayoutEffect, useRef } from 'react';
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
 * here, such as "New chat", leads to a page without one: what is being sent goes on by itself, and the
 * last task that couldn't be sent stands in the composer again. Others wait for the next time, so that
 * each can have a chat of its own.
 */
export function useTaskInView(): PendingNewTask | null {
  const app = useAppServices();
  const { user_id: userId } = useWorkspace().user;
  const { pendingNew } = useShellActions();
  const tasks = usePendingNew();
  const location = useLocation();
  const isStepBack = useNavigationType() === 'POP';
  const hasLastPages = tasks.some(isFromLastPage);
  const returnedAt = useRef<string>(undefined);

  useLayoutEffect(() => {
    const now = pendingNew.get();
    if (now.some((task) => isTaskAt(task, location))) return;
    const { task: wantedId } = (location.state ?? {}) as Partial<ReturnType<typeof taskState>>;
    const wanted = now.findLast(
      (task) =>
        task.home === location.pathname &&
        (task.clientMsgId === wantedId || (isStepBack && isFromLastPage(task))),
    );
    if (wanted) {
      pendingNew.change(wanted, (task) => ({ ...task, visit: location.key }));
      return;
    }
    const failed = now.findLast(({ status }) => status === 'failed');
    if (!failed || returnedAt.current === location.key) return;
    returnedAt.current = location.key;
    if (!failed.fromHeld) returnToDraft(app, userId, failed);
    pendingNew.change(failed, () => null);
  }, [app, userId, pendingNew, location, hasLastPages, isStepBack]);

  return tasks.findLast((task) => isTaskAt(task, location)) ?? null;
}

const isFromLastPage = ({ visit }: PendingNewTask) => visit === undefined;
