import { onePer } from '@qd/core/onePer.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { AppServices } from '../appServices.ts';
import { useAppServices } from '../AppServicesProvider.tsx';
import { onAppReset } from '../appReset.ts';
import { HELD_ROUTE } from '../heldThreads.ts';
import type { PageVisit } from '../navigation.ts';
import { useTypedStore } from '../typed/index.ts';
import { useWorkspace } from '../workspace/index.ts';
import {
  canKeepPendingTask,
  dropPendingTask,
  keepPendingTask,
  readPendingTasks,
} from './pendingTaskStorage.ts';
import { useShellActions, type PendingNewTask } from './shellContext.tsx';
import type { ShellSessionsReader } from './sessionLists.ts';
import { findListedSession } from './useShellSessions.ts';

/** The user's tasks on their way, the one sent last at the end: each until its chat has it and is listed. */
export interface PendingNewStore {
  get: () => readonly PendingNewTask[];
  /** Adds the task. One that is sent again stays in its place. */
  put: (task: PendingNewTask) => void;
  /** Changes the task if it is still there, or lets go of it. */
  change: (
    task: Pick<PendingNewTask, 'clientMsgId'>,
    change: (now: PendingNewTask) => PendingNewTask | null,
  ) => void;
  subscribe: (listener: () => void) => () => void;
}

interface PendingState {
  readonly tasks: readonly PendingNewTask[];
  readonly userId?: string;
}

const NONE: readonly PendingNewTask[] = [];

// The shell goes whenever a token has to be replaced, and comes back with the next one. The messages
// stand nowhere else by then, so they stay with the app, and a copy of each outlives a reload of the page.
const storeOf = onePer((app: AppServices) => {
  const store = createStore<PendingState>({ tasks: NONE });
  onAppReset(app, () => store.setState({ tasks: NONE }));
  return store;
});

/** Keeps the store for the shell, which isn't drawn for what changes in it. */
export function usePendingNewStore(chats: ShellSessionsReader): PendingNewStore {
  const store = storeOf(useAppServices());
  const typed = useTypedStore();
  const { user_id: userId } = useWorkspace().user;
  const pending = useMemo((): PendingNewStore => {
    const get = () => (store.getState().userId === userId ? store.getState().tasks : NONE);
    return {
      get,
      put(task) {
        const tasks = get();
        const isKnown = tasks.some((other) => isSameTask(other, task));
        store.setState({
          userId,
          tasks: isKnown
            ? tasks.map((other) => (isSameTask(other, task) ? task : other))
            : [...tasks, task],
        });
        keepPendingTask(typed, userId, task);
      },
      change(task, change) {
        const now = get().find((other) => isSameTask(other, task));
        if (!now) return;
        const next = change(now);
        store.setState({
          tasks: get().flatMap((other) => (other === now ? (next ?? []) : other)),
        });
        if (next) keepPendingTask(typed, userId, next);
        else dropPendingTask(typed, userId, now);
      },
      subscribe: store.subscribe,
    };
  }, [store, typed, userId]);

  useEffect(() => {
    function dropListed(): void {
      for (const task of pending.get()) {
        const { sessionId: id, isDelivered } = task;
        if (isDelivered && id && findListedSession(chats.getState(), id)) {
          pending.change(task, () => null);
        }
      }
    }
    if (store.getState().userId !== userId) {
      store.setState({ userId, tasks: readPendingTasks(typed, userId) });
    }
    dropListed();
    return joinUndos([pending.subscribe(dropListed), chats.subscribe(dropListed)]);
  }, [store, typed, userId, pending, chats]);
  useEffect(() => {
    const ask = (event: BeforeUnloadEvent) => {
      if (!pending.get().every(canKeepPendingTask)) event.preventDefault();
    };
    window.addEventListener('beforeunload', ask);
    return () => window.removeEventListener('beforeunload', ask);
  }, [pending]);
  return pending;
}

function isSameTask(
  a: Pick<PendingNewTask, 'clientMsgId'>,
  b: Pick<PendingNewTask, 'clientMsgId'>,
): boolean {
  return a.clientMsgId === b.clientMsgId;
}

/**
 * Whether the page shows the task. Whoever comes there by another step, such as "New chat", begins
 * another one. A held chat is the same on each way.
 */
export function isTaskAt({ home, visit }: PendingNewTask, page: PageVisit | undefined): boolean {
  return home === page?.pathname && (home === HELD_ROUTE || visit === page.key);
}

/** Leads back to the task, and not to the next one. */
export const taskState = ({ clientMsgId }: PendingNewTask) => ({ task: clientMsgId });

export function usePendingNew(): readonly PendingNewTask[] {
  const { subscribe, get } = useShellActions().pendingNew;
  return useSyncExternalStore(subscribe, get);
}
