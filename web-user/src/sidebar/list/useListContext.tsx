import { useLayoutEffect, useMemo, useState, type ReactNode } from 'react';
import { useMatch, useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { useSidebarSync } from '#app/session-lists/index.ts';
import { sessionUrl } from '#app/sessions/sessionLinks.ts';
import { createNearnessWatch, isWideLayout, useLatest, useToast } from '#kit/ui/index.ts';
import { useDeleteProject } from '#projects/delete/index.ts';
import { usePinProject } from '#projects/list/index.ts';
import { placeSessionInSplit, useSplitView } from '#session/split/index.ts';
import { projectMoves } from '../drag/index.ts';
import { useSessionCommands } from '../session-menu/index.ts';
import { foldStoreFor } from './foldStore.ts';
import {
  createListView,
  type ListContextValue,
  type ListView,
  type RowClick,
  type RowMenuRequest,
} from './listContext.ts';
import { createOpenChatReveal } from './openChatRow.ts';

export interface ListOptions {
  hasPage: (path: string) => boolean;
  /** The chats that wait while the user works on the cloud server. */
  heldIds?: ListView['heldIds'];
  /** The menu of a row. Without it rows have none. */
  rowMenu?: (request: RowMenuRequest & { close: () => void }) => ReactNode;
}

/** What the rows share, the menu of the row that has asked for one, and the question of a head. */
export function useListContext({ hasPage, heldIds, rowMenu }: ListOptions): {
  list: ListContextValue;
  menu: ReactNode;
  dialog: ReactNode;
} {
  const { platform, stores } = useAppServices();
  const sync = useSidebarSync();
  const toast = useToast();
  const [view] = useState(createListView);
  const [request, setRequest] = useState<RowMenuRequest | null>(null);
  const split = useSplitView();
  const activeId = useMatch('/sessions/:sessionId')?.params.sessionId;
  const canDrag = split?.available ?? false;
  const [openChatRow] = useState(createOpenChatReveal);
  useLayoutEffect(() => {
    openChatRow.note(activeId);
    view.setState({ activeId, canDrag, menuId: request?.id, ...(heldIds && { heldIds }) });
  }, [view, openChatRow, activeId, canDrag, request, heldIds]);

  const openChat = useOpenChat(activeId);
  const { runSessionAction } = useSessionCommands();
  const pinProject = usePinProject();
  const { open: deleteProject, element: dialog } = useDeleteProject();
  const navigate = useNavigate();
  const latest = useLatest({
    openChat,
    runSessionAction,
    pinProject,
    navigate,
    split,
    stores,
    sync,
    toast,
  });
  const hasMenus = rowMenu !== undefined;
  const list = useMemo<ListContextValue>(
    () => ({
      view,
      fold: foldStoreFor(platform.storage),
      watchNearness: createNearnessWatch('.sb-scroll'),
      pages: {
        hasProject: hasPage('/projects/any'),
        hasProjectSettings: hasPage('/projects/any/settings'),
        hasNewTask: hasPage('/new/any'),
      },
      openChat: (...chat) => latest.current.openChat(...chat),
      showOpenChat: openChatRow.reveal,
      openPage: (path) => void latest.current.navigate(path),
      pinProject: (...project) => void latest.current.pinProject(...project),
      projectMoves: (projectId) => projectMoves(latest.current, projectId),
      deleteProject,
      startDrag: (...drag) => latest.current.split?.startDrag(...drag),
      endDrag: () => latest.current.split?.endDrag(),
      pin(session) {
        const hadFocus = document.activeElement?.matches(':focus-visible');
        const operation = session.pinned ? 'session.Unpin' : 'session.Pin';
        void latest.current.runSessionAction(session, operation);
        // Its row has gone to another group, and the keyboard goes with it.
        if (hadFocus) setTimeout(() => focusPin(session.session_id));
      },
      toggleMenu: hasMenus
        ? (next) => setRequest((open) => (open?.id === next.id ? null : next))
        : undefined,
    }),
    [view, openChatRow, platform, hasPage, latest, hasMenus, deleteProject],
  );
  return {
    list,
    dialog,
    menu: request && rowMenu?.({ ...request, close: () => setRequest(null) }),
  };
}

function focusPin(sessionId: string): void {
  const row = document.querySelector(`.sb [data-sid="${CSS.escape(sessionId)}"]`);
  // Without its pin a chat may stand among those that its project keeps back.
  const next = row?.querySelector('.sb-acts button') ?? document.querySelector('.sb-row > button');
  if (next instanceof HTMLElement) next.focus();
}

/** Opens a chat where the pressed keys say: beside the others, in a tab of its own, or here. */
function useOpenChat(activeId: string | undefined) {
  const navigate = useNavigate();
  const { isClient } = useCaps();
  const split = useSplitView();

  return (sessionId: string, { altKey, ctrlKey, metaKey, detail }: RowClick): void => {
    if (altKey && split?.available) {
      const { kind, state } = placeSessionInSplit(split.view, sessionId, {}, split.routeId);
      if (kind === 'none') return;
      split.commit(kind === 'open' ? split.view : state, sessionId);
      return;
    }
    if ((metaKey || ctrlKey) && !isClient) {
      window.open(sessionUrl(sessionId), '_blank', 'noopener,noreferrer');
      return;
    }
    // The open one again: only the sidebar of a narrow window makes room for it.
    const replace = sessionId === activeId;
    // Whoever comes by pointer writes on there. A phone would open its keyboard over the chat.
    const state = { focusComposer: detail > 0 && isWideLayout() };
    void navigate(`/sessions/${sessionId}`, { replace, state });
  };
}
