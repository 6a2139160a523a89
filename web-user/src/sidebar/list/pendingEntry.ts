import type { Session } from '@qd/contracts/session.ts';
import { useSyncExternalStore } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { HELD_ROUTE, useHeldThreadStore } from '#app/heldThreads.ts';
import { sidebarTexts } from '#app/session-lists/index.ts';
import {
  isTaskAt,
  taskState,
  usePendingNew,
  useShowToast,
  type PendingNewTask,
} from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';

/** A chat that the service doesn't have yet. */
export interface PendingEntry {
  id: string;
  /** A project's id; empty for a chat outside any project. */
  group: string;
  title: string;
  /** `held` chats wait on this device alone. */
  status: 'sending' | 'failed' | 'held';
  /** The page that shows it. */
  path: string;
  isActive: boolean;
  onOpen: () => void;
  /** Only for a held one. */
  onDelete?: () => void;
}

/** The chats that are being created, the newest first, and the one that the user's device holds back. */
export function usePendingEntries(): readonly PendingEntry[] {
  const t = useT();
  const navigate = useNavigate();
  const location = useLocation();
  const { pathname } = location;
  const showToast = useShowToast();
  const tasks = usePendingNew();
  const held = useHeldThreadStore(useWorkspace().user.user_id);
  const thread = useSyncExternalStore(held.subscribe, held.get);
  const { sessions } = useAppServices().stores;
  // As one text, which stays the same while nothing of it changes.
  const unlisted = useStore(sessions, ({ byId }) =>
    tasks.flatMap((task) => (showsPendingCreate(task, byId) ? task.clientMsgId : [])).join(' '),
  );

  const created = tasks.filter(({ clientMsgId }) => unlisted.split(' ').includes(clientMsgId));
  const entries = created.toReversed().map((task): PendingEntry => {
    const { clientMsgId, group, status, home } = task;
    return {
      id: clientMsgId,
      group,
      title: t(sidebarTexts.untitled),
      status,
      path: home,
      isActive: isTaskAt(task, location),
      onOpen: () => void navigate(home, { state: taskState(task) }),
    };
  });
  if (!thread || created.some(({ fromHeld }) => fromHeld === thread.id)) return entries;
  const heldEntry: PendingEntry = {
    id: thread.id,
    group: thread.group,
    title: thread.title || t(sidebarTexts.untitled),
    status: 'held',
    path: HELD_ROUTE,
    isActive: pathname === HELD_ROUTE,
    onOpen: () => void navigate(HELD_ROUTE),
    onDelete() {
      held.clear();
      if (pathname === HELD_ROUTE) void navigate('/');
      showToast(t(sidebarTexts.deleted1));
    },
  };
  return [...entries, heldEntry];
}

/** Whether the lists still lack the chat that is being created. */
function showsPendingCreate(
  pending: PendingNewTask,
  sessions: ReadonlyMap<string, Pick<Session, 'client_request_id'>>,
): boolean {
  if (pending.noSession) return false;
  const { createKey, sessionId } = pending;
  if (sessionId !== undefined && sessions.has(sessionId)) return false;
  return ![...sessions.values()].some(({ client_request_id }) => client_request_id === createKey);
}
