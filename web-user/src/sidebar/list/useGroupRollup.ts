/*
 * Boils the states of a group's chats down to one status kind and keeps the component that shows
 * it up to date. The hook listens to two stores and hands React a reader with a memory of its own,
 * so that a notification about something else costs two comparisons and no pass over the ids.
 */
import type { Session } from '@qd/contracts/session.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { rollupStatus, sessionStatusKind, type StatusKind } from '#app/session-lists/index.ts';
import { useStore } from '#app/useStore.ts';
import { useList } from './listContext.ts';

/** The one mark that stands for chats out of view. */
export function useGroupRollup(ids: readonly string[]): StatusKind {
  const { sessions, sidebar } = useAppServices().stores;
  const heldIds = useStore(useList().view, (state) => state.heldIds);
  // Has to stay the same function between renders, as `useSyncExternalStore` subscribes anew
  // whenever it gets another one.
  const subscribe = useCallback(
    (listener: () => void) => {
      return joinUndos([sessions.subscribe(listener), sidebar.subscribe(listener)]);
    },
    [sessions, sidebar],
  );
  // `ids` counts by identity: a new array with the same content makes a new reader, which starts
  // with a full pass.
  const read = useMemo(
    () => createRollupReader({ sessions, sidebar }, ids, heldIds),
    [sessions, sidebar, ids, heldIds],
  );
  return useSyncExternalStore(subscribe, read);
}

/** Looks through the chats again only when one of them, or what is unread, has changed. */
function createRollupReader(
  { sessions, sidebar }: Pick<AppStores, 'sessions' | 'sidebar'>,
  ids: readonly string[],
  heldIds: ReadonlySet<string>,
): () => StatusKind {
  // Empty at first, so the first read can't match and has to compute.
  let seen: { byId?: ReadonlyMap<string, Session>; unread?: object } = {};
  let rollup: StatusKind = '';

  return () => {
    const { byId } = sessions.getState();
    const { unreadBySession: unread } = sidebar.getState();
    // Compared by identity, so a change made inside the same map or record would go unnoticed.
    if (seen.byId === byId && seen.unread === unread) return rollup;
    seen = { byId, unread };
    rollup = rollupStatus(
      ids.map((id) => {
        // An id whose chat isn't in the store counts as the empty kind.
        const session = byId.get(id);
        return session
          ? sessionStatusKind(session, Object.hasOwn(unread, id), heldIds.has(id))
          : '';
      }),
    );
    return rollup;
  };
}
