import { useLayoutEffect, useMemo, useState, type ReactNode } from 'react';
import { useMatch, useNavigate } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { sidebarTexts } from '#app/session-lists/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { sessionUrl } from '#app/sessions/sessionLinks.ts';
import { useT } from '#kit/text/useT.ts';
import { useLatest, useToast } from '#kit/ui/index.ts';
import { placeSessionInSplit, useSplitView } from '#session/split/index.ts';
import { usePinProject } from '../project/index.ts';
import { foldStoreFor } from './foldStore.ts';
import {
  createListView,
  type ListContextValue,
  type ListView,
  type Modifiers,
  type RowMenuRequest,
} from './listContext.ts';
import { createNearnessWatch } from './nearWindow.ts';

export interface ListOptions {
  hasPage: (path: string) => boolean;
  /** The chats that wait while the user works on the cloud server. */
  heldIds?: ListView['heldIds'];
  /** Pins a chat, or takes the pin off. Without it rows offer none. */
  onPin?: (sessionId: string, isPinned: boolean) => Promise<unknown>;
  /** The menu of a row. Without it rows have none. */
  rowMenu?: (request: RowMenuRequest & { close: () => void }) => ReactNode;
}

/** What the rows share, and the menu of the row that has asked for one. */
export function useListContext({ hasPage, heldIds, onPin, rowMenu }: ListOptions): {
  list: ListContextValue;
  menu: ReactNode;
} {
  const t = useT();
  const toast = useToast();
  const { platform } = useAppServices();
  const [view] = useState(createListView);
  const [request, setRequest] = useState<RowMenuRequest | null>(null);
  const split = useSplitView();
  const activeId = useMatch('/sessions/:sessionId')?.params.sessionId;
  const canDrag = split?.available ?? false;
  useLayoutEffect(
    () => view.setState({ activeId, canDrag, menuId: request?.id, ...(heldIds && { heldIds }) }),
    [view, activeId, canDrag, request, heldIds],
  );

  const openChat = useOpenChat(activeId);
  async function pin(sessionId: string, isPinned: boolean): Promise<void> {
    try {
      await onPin?.(sessionId, isPinned);
      toast(t(isPinned ? sidebarTexts.pinned1 : sidebarTexts.unpinned1));
    } catch (error) {
      toast(t(sidebarTexts.failed, { error: uiErrorText(error) }), { error: true });
    }
  }
  const pinProject = usePinProject();
  const navigate = useNavigate();
  const latest = useLatest({ openChat, pin, pinProject, navigate, split });
  const canPin = onPin !== undefined;
  const hasMenus = rowMenu !== undefined;
  const list = useMemo<ListContextValue>(
    () => ({
      view,
      fold: foldStoreFor(platform.storage),
      watchNearness: createNearnessWatch(),
      pages: {
        hasProject: hasPage('/projects/any'),
        hasProjectSettings: hasPage('/projects/any/settings'),
        hasNewTask: hasPage('/new/any'),
      },
      openChat: (...chat) => latest.current.openChat(...chat),
      openPage: (path) => void latest.current.navigate(path),
      pinProject: (...project) => void latest.current.pinProject(...project),
      startDrag: (...drag) => latest.current.split?.startDrag(...drag),
      endDrag: () => latest.current.split?.endDrag(),
      pin: canPin ? (...chat) => void latest.current.pin(...chat) : undefined,
      toggleMenu: hasMenus
        ? (next) => setRequest((open) => (open?.id === next.id ? null : next))
        : undefined,
    }),
    [view, platform, hasPage, latest, canPin, hasMenus],
  );
  return {
    list,
    menu: request && rowMenu?.({ ...request, close: () => setRequest(null) }),
  };
}

/** Opens a chat where the pressed keys say: beside the others, in a tab of its own, or here. */
function useOpenChat(activeId: string | undefined) {
  const navigate = useNavigate();
  const { isClient } = useCaps();
  const split = useSplitView();

  return (sessionId: string, { altKey, ctrlKey, metaKey }: Modifiers): void => {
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
    void navigate(`/sessions/${sessionId}`, { replace: sessionId === activeId });
  };
}
