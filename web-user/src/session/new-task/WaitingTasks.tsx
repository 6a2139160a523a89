import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { forgetCheckoutReturn } from '#account/plus/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useThisDeviceId } from '#app/platformHooks.ts';
import { useSidebarSync } from '#app/session-lists/index.ts';
import {
  isStorable,
  taskPath,
  usePendingTaskList,
  usePendingTasks,
  type PendingTask,
} from '#app/tasks/index.ts';
import { isProvisioning, useWorkspace } from '#app/workspace/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { translate } from '#kit/text/language.ts';
import { useDelayedFlag, useInterval, useLatest, useToast } from '#kit/ui/index.ts';
import { newTaskPageTexts as texts } from './newTaskPageTexts.ts';
import { giveToChat, sendTask, sessionOf, type TaskSender } from './send/index.ts';
import { useIsOfferedHere } from './setup/index.ts';
import { taskWait } from './taskWait.ts';

const POLL_MS = 5_000;
const POLL_FOR_MS = 10 * 60_000;

/**
 * Sends each task as soon as all is there that it needs, whatever page is open: the plan, for which the
 * user pays, and the cloud server, which comes up for all of them.
 */
export function WaitingTasks({ children }: { children: ReactNode }) {
  const app = useAppServices();
  const workspace = useWorkspace();
  const { plan, env } = workspace;
  const tasks = usePendingTasks();
  const list = usePendingTaskList();
  const latest = useLatest({ sender: useTaskSender(), workspace });
  const waitsFor = (what: string) => list.some((task) => taskWait(workspace, task) === what);

  useEffect(() => {
    for (const task of tasks.get()) {
      const wait = taskWait(workspace, task);
      if (task.status === 'waiting' && !wait) sendTask(latest.current.sender, task);
      // The service may have known it sooner than this page, and refused the task.
      const isNoted = task.status === 'waiting' && task.needsPlan;
      if (wait === 'plan' && workspace.plan.unpaid && !isNoted) {
        tasks.change(task.id, { status: 'waiting', needsPlan: true, why: undefined });
      }
    }
  }, [list, tasks, workspace, latest]);

  useEffect(() => {
    /** What is the user's by now may have arrived, though nobody has heard of it. */
    function findArrived(): void {
      for (const { id, isDelivered, status, ...begun } of tasks.get()) {
        if (isDelivered || status === 'waiting' || status === 'sending') continue;
        const { session_id: sessionId, last_seq } = sessionOf(app, begun) ?? {};
        if (sessionId && last_seq) giveToChat(app, tasks, { id, sessionId });
      }
    }
    findArrived();
    return app.stores.sessions.subscribe(findArrived);
  }, [app, tasks]);

  // What else is missing is told once the plan's own sheet is closed.
  const canAsk = plan.loaded && !plan.sheet && !isProvisioning(env);
  const needsServer = canAsk && waitsFor('server');
  useEffect(() => {
    if (!needsServer) return;
    /** The user doesn't wait for it. */
    function giveUp(): void {
      const now = latest.current.workspace;
      if (isProvisioning(now.env)) return;
      for (const task of tasks.get()) {
        if (taskWait(now, task) !== 'server') continue;
        tasks.change(task.id, { status: 'failed', why: texts.noServer });
      }
    }
    latest.current.workspace.requireVm(() => undefined, { onGivenUp: giveUp });
  }, [needsServer, tasks, latest]);

  usePayment(waitsFor('plan'), list);
  useEffect(() => {
    const ask = (event: BeforeUnloadEvent) => {
      if (!tasks.get().every((task) => task.isDelivered || isStorable(task))) {
        event.preventDefault();
      }
    };
    window.addEventListener('beforeunload', ask);
    return () => window.removeEventListener('beforeunload', ask);
  }, [tasks]);
  return children;
}

/** Takes the user back to what waited for a plan, as soon as that is paid. */
function usePayment(isWaiting: boolean, list: readonly PendingTask[]): void {
  const { plan } = useWorkspace();
  const navigate = useNavigate();
  const waiting = useRef<string>(undefined);
  const first = list.find(({ status }) => status === 'waiting')?.id;
  useEffect(() => {
    if (isWaiting) waiting.current = first;
    else if (plan.loaded && !plan.unpaid && waiting.current !== undefined) {
      // The task that goes on now tells that the payment has arrived.
      forgetCheckoutReturn();
      void navigate(taskPath(waiting.current));
      waiting.current = undefined;
    }
  }, [isWaiting, first, plan, navigate]);

  // The payment may have been made in a page that took the place of this one.
  const [wasWaiting] = useState(isWaiting);
  const isOpen = wasWaiting && isWaiting && plan.unpaid;
  const isLate = useDelayedFlag(isOpen, POLL_FOR_MS);
  useInterval(
    () => (document.visibilityState === 'visible' ? plan.reload() : undefined),
    POLL_MS,
    isOpen && !isLate,
  );
}

function useTaskSender(): TaskSender {
  const app = useAppServices();
  const sync = useSidebarSync();
  const { user, workspace } = useWorkspace();
  const toast = useToast();
  const navigate = useNavigate();
  return {
    app,
    user,
    workspaceId: workspace.workspace_id,
    sync,
    here: { local: useIsOfferedHere(), deviceId: useThisDeviceId() },
    onFailure({ id, why }) {
      const path = taskPath(id);
      if (!why || app.navigation.pathInView() === path) return;
      const onClick = () => void navigate(path);
      toast(translate(why), {
        error: true,
        action: { label: translate(commonWords.view), onClick },
      });
    },
  };
}
