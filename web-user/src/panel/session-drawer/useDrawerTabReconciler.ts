import { selectDrawer, type DrawerState, type DrawerTab } from '@qd/core/stores/drawer.ts';
import { useLayoutEffect, useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { activeDrawerTab, drawerTab, openDrawerTab } from '#app/drawer/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { useLatest } from '#kit/ui/index.ts';
import { isLocalPreviewAddress, previewStore } from '../preview/model/index.ts';
import type { ComputerOpenSignal } from './context.ts';
import { addressOfTab, withoutOpened, type DrawerSnapshot } from './openedTabs.ts';

export interface DrawerTabReconcilerOptions {
  sessionId: string;
  /** The session stands in the split view, without a drawer. */
  pane: boolean;
  openSideChat: () => void;
  sideChatOk: boolean;
  computerOk: boolean;
  /** Its development servers are out of the app's reach, but not out of this computer's browsers'. */
  localExternal: boolean;
}

/**
 * Any feature may open a tab in a session's drawer. This turns what has just been opened into what the
 * session's page can show: addresses become previews, and what the session may not have goes again.
 */
export function useDrawerTabReconciler(options: DrawerTabReconcilerOptions): ComputerOpenSignal {
  const { sessionId, pane, sideChatOk, computerOk, localExternal } = options;
  const store = useAppServices().stores.drawer;
  const { openExternal } = usePlatform();
  const drawer = useStore(store, selectDrawer(sessionId));
  const snapshot = useRef<DrawerSnapshot>(undefined);
  const openSideChat = useLatest(options.openSideChat);
  const [signal, setSignal] = useState<ComputerOpenSignal>({ takeover: false, n: 0 });

  useLayoutEffect(() => {
    const current = () => selectDrawer(sessionId)(store.getState());

    /** Returns whether it goes to the preview, and not to a browser. */
    function openAddress(tab: DrawerTab): boolean {
      const url = safeUrl(addressOfTab(tab));
      if (!/^https?:/i.test(url)) return false;
      if (pane || (localExternal && isLocalPreviewAddress(url))) {
        openExternal(url);
        return false;
      }
      if (tab.params.newTab === true) previewStore.openNew(sessionId, url);
      else previewStore.open(sessionId, url);
      return true;
    }

    function reconcile(before: DrawerState): void {
      const now = current();
      const isNew = ({ id }: DrawerTab) => !before.tabs.some((tab) => tab.id === id);
      const opened = now.tabs.filter(isNew);

      const addresses = opened.filter((tab) => addressOfTab(tab) !== undefined);
      if (addresses.length > 0) {
        store.restore(sessionId, withoutOpened(now, addresses, before));
        const hasPreview = addresses.map(openAddress).includes(true);
        const { active } = previewStore.get(sessionId).pv;
        if (hasPreview) openDrawerTab(store, sessionId, drawerTab('preview', String(active)));
        return;
      }

      if (pane) {
        const asked = opened.filter(isSideChatOrComputer);
        const active = activeDrawerTab(now);
        const hasMoved = now.open !== before.open || now.activeTabId !== before.activeTabId;
        const chosen = active && hasMoved && isSideChatOrComputer(active) ? [active] : [];
        if (asked.length === 0 && chosen.length === 0) return;
        store.restore(sessionId, withoutOpened(now, asked, before));
        const isSideChat = [...asked, ...chosen].some(({ type }) => type === 'sideChat');
        if (isSideChat && sideChatOk) openSideChat.current();
        return;
      }

      for (const tab of now.tabs) {
        const isAllowed = tab.type === 'sideChat' ? sideChatOk : computerOk;
        if (!isSideChatOrComputer(tab)) continue;
        if (isNew(tab) && !isAllowed) {
          store.closeTab(sessionId, tab.id);
        } else if (tab.type === 'computer' && tab.params.takeover === true) {
          setSignal(({ n }) => ({ takeover: true, n: isNew(tab) ? n : n + 1 }));
          // Without the request, which would otherwise hold for ever.
          store.openTab(sessionId, { ...tab, params: {} }, { multiple: true });
        }
      }
    }

    const last = snapshot.current;
    if (last?.sessionId === sessionId && last.drawer !== drawer) reconcile(last.drawer);
    // With its own changes, so that it never answers them.
    snapshot.current = { sessionId, drawer: current() };
  }, [
    drawer,
    sessionId,
    pane,
    sideChatOk,
    computerOk,
    localExternal,
    store,
    openExternal,
    openSideChat,
  ]);

  return signal;
}

function isSideChatOrComputer({ type }: DrawerTab): boolean {
  return type === 'sideChat' || type === 'computer';
}
