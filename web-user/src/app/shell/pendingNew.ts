import { onePer } from '@qd/core/onePer.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { useEffect, useMemo, useSyncExternalStore, type SetStateAction } from 'react';
import type { AppServices } from '../appServices.ts';
import { useAppServices } from '../AppServicesProvider.tsx';
import { onAppReset } from '../appReset.ts';
import { HELD_ROUTE } from '../heldThreads.ts';
import type { PageVisit } from '../navigation.ts';
import { useTypedStore } from '../typed/index.ts';
import { useWorkspace } from '../workspace/index.ts';
import { canKeepPendingTask, keepPendingTask, readPendingTask } from './pendingTaskStorage.ts';
import { useShellActions, type PendingNewTask } from './shellContext.tsx';
import type { ShellSessionsReader } from './sessionLists.ts';
import { findListedSession } from './useShellSessions.ts';

/** The user's chat that is being created, until the lists have it. */
export interface PendingNewStore {
  get: () => PendingNewTask | null;
  set: (next: SetStateAction<PendingNewTask | null>) => void;
  subscribe: (listener: () => void) => () => void;
}

interface PendingState {
  readonly task: PendingNewTask | null;
  readonly userId?: string;
}

// The shell goes whenever a token has to be replaced, and comes back with the next one. The message
// stands nowhere else by then, so it stays with the app, and a copy outlives a reload of the page.
const storeOf = onePer((app: AppServices) => {
  const store = createStore<PendingState>({ task: null });
  onAppReset(app, () => store.setState({ task: null }));
  return store;
});

/** Keeps the store for the shell, which isn't drawn for what changes in it. */
export function usePendingNewStore(chats: ShellSessionsReader): PendingNewStore {
  const store = storeOf(useAppServices());
  const typed = useTypedStore();
  const { user_id: userId } = useWorkspace().user;
  const pending = useMemo((): PendingNewStore => {
    const taskOf = (state: PendingState) => (state.userId === userId ? state.task : null);
    return {
      get: () => taskOf(store.getState()),
      set(next) {
        const task = typeof next === 'function' ? next(taskOf(store.getState())) : next;
        store.setState({ userId, task });
        keepPendingTask(typed, userId, task);
      },
      subscribe: store.subscribe,
    };
  }, [store, typed, userId]);

  useEffect(() => {
    function dropListed(): void {
      const { sessionId: id, isDelivered } = pending.get() ?? {};
      if (isDelivered && id && findListedSession(chats.getState(), id)) pending.set(null);
    }
    if (store.getState().userId !== userId) {
      store.setState({ userId, task: readPendingTask(typed, userId) });
    }
    dropListed();
    return joinUndos([pending.subscribe(dropListed), chats.subscribe(dropListed)]);
  }, [store, typed, userId, pending, chats]);
  useEffect(() => {
    const ask = (event: BeforeUnloadEvent) => {
      if (!canKeepPendingTask(pending.get())) event.preventDefault();
    };
    window.addEventListener('beforeunload', ask);
    return () => window.removeEventListener('beforeunload', ask);
  }, [pending]);
  return pending;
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

export function usePendingNew(): PendingNewTask | null {
  const { subscribe, get } = useShellActions().pendingNew;
  return useSyncExternalStore(subscribe, get);
}
