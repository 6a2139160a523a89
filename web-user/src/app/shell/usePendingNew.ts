import { createStore, type Store } from '@qd/core/stores/store.ts';
import { useCallback, useEffect } from 'react';
import type { AppServices } from '../appServices.ts';
import { useAppServices } from '../AppServicesProvider.tsx';
import { onAppReset } from '../appReset.ts';
import { useStore } from '../useStore.ts';
import { useWorkspace } from '../workspace/index.ts';
import type { PendingNewTask, ShellValue } from './shellContext.tsx';
import type { ShellSessionsReader } from './sessionLists.ts';
import { useListedSession } from './useShellSessions.ts';

interface PendingState {
  readonly task: PendingNewTask | null;
  readonly userId?: string;
}

// The shell goes whenever a token has to be replaced, and comes back with the next one. The message
// stands nowhere else by then, so it stays with the app.
const stores = new WeakMap<AppServices, Store<PendingState>>();

function storeOf(app: AppServices): Store<PendingState> {
  let store = stores.get(app);
  if (!store) {
    const made = createStore<PendingState>({ task: null });
    onAppReset(app, () => made.setState({ task: null }));
    stores.set(app, made);
    store = made;
  }
  return store;
}

/** The user's chat that is being created, until the lists have it. */
export function usePendingNew(
  chats: ShellSessionsReader,
): Pick<ShellValue, 'pendingNew' | 'setPendingNew'> {
  const store = storeOf(useAppServices());
  const { user_id: userId } = useWorkspace().user;
  const task = useStore(store, (state) => (state.userId === userId ? state.task : null));

  const setPendingNew = useCallback<ShellValue['setPendingNew']>(
    (next) =>
      store.setState((state) => {
        const now = state.userId === userId ? state.task : null;
        return { userId, task: typeof next === 'function' ? next(now) : next };
      }),
    [store, userId],
  );

  const hasArrived = useListedSession(chats, task?.sessionId) !== undefined;
  useEffect(() => {
    if (hasArrived) setPendingNew((now) => (now === task ? null : now));
  }, [hasArrived, task, setPendingNew]);
  return { pendingNew: hasArrived ? null : task, setPendingNew };
}
