import { selectDrawer, type DrawerState, type DrawerTab } from '@qd/core/stores/drawer.ts';
import { useLayoutEffect, useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { drawerTab, openDrawerTab } from '#app/drawer/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { useLatest } from '#kit/ui/index.ts';
import { isLocalPreviewAddress, previewStore } from '../preview/model/index.ts';
import type { ServerOpenSignal } from './context.ts';
import { addressOfTab, judgeOpenedTabs, withoutOpened, type DrawerLimits } from './openedTabs.ts';

export interface DrawerTabReconcilerOptions extends DrawerLimits {
  sessionId: string;
  openSideChat: () => void;
  /** Its development servers are out of the app's reach, but not out of this computer's browsers'. */
  localExternal: boolean;
}

/**
 * Any feature may open a tab in a session's drawer. This turns what has just been opened into what the
 * session's page can show: addresses become previews, and what the session may not have goes again.
 */
export function useDrawerTabReconciler(options: DrawerTabReconcilerOptions): ServerOpenSignal {
  const { sessionId } = options;
  const store = useAppServices().stores.drawer;
  const drawer = useStore(store, selectDrawer(sessionId));
  const seen = useRef<{ sessionId: string; drawer: DrawerState }>(undefined);
  const [signal, setSignal] = useState<ServerOpenSignal>({ takeover: false, n: 0 });
  const openAddress = useAddressOpener(options);
  const latest = useLatest(options);

  useLayoutEffect(() => {
    const current = () => selectDrawer(sessionId)(store.getState());

    function reconcile(before: DrawerState): void {
      const now = current();
      const opened = judgeOpenedTabs(now, before, latest.current);
      switch (opened?.kind) {
        case 'addresses': {
          store.restore(sessionId, withoutOpened(now, opened.tabs, before));
          const hasPreview = opened.tabs.map(openAddress.current).includes(true);
          const { active } = previewStore.get(sessionId).pv;
          if (hasPreview) openDrawerTab(store, sessionId, drawerTab('preview', String(active)));
          break;
        }
        case 'pane':
          store.restore(sessionId, withoutOpened(now, opened.tabs, before));
          if (opened.wantsSideChat) latest.current.openSideChat();
          break;
        case 'drawer': {
          const { refused, takeover } = opened;
          for (const { id } of refused) store.closeTab(sessionId, id);
          if (!takeover) break;
          setSignal(({ n }) => ({ takeover: true, n: takeover.isNew ? n : n + 1 }));
          // Without the request, which would otherwise hold for ever.
          store.openTab(sessionId, { ...takeover.tab, params: {} }, { multiple: true });
          break;
        }
        default:
      }
    }

    const last = seen.current;
    if (last?.sessionId === sessionId && last.drawer !== drawer) reconcile(last.drawer);
    // With its own changes, so that it never answers them.
    seen.current = { sessionId, drawer: current() };
  }, [drawer, sessionId, store, latest, openAddress]);

  return signal;
}

/** Opens the address that a tab names. True when it has gone to the preview, and not to a browser. */
function useAddressOpener({ sessionId, pane, localExternal }: DrawerTabReconcilerOptions) {
  const { openExternal } = usePlatform();
  return useLatest((tab: DrawerTab): boolean => {
    const url = safeUrl(addressOfTab(tab));
    if (!/^https?:/i.test(url)) return false;
    if (pane || (localExternal && isLocalPreviewAddress(url))) {
      openExternal(url);
      return false;
    }
    if (tab.params.newTab === true) previewStore.openNew(sessionId, url);
    else previewStore.open(sessionId, url);
    return true;
  });
}
