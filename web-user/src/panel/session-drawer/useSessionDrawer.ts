import {
  selectDrawer,
  type DrawerState,
  type DrawerStore,
  type DrawerTab,
} from '@qd/core/stores/drawer.ts';
import { useLayoutEffect, useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  activeDrawerType,
  drawerTab,
  openDrawerTab,
  reconcilePreviewTabs,
  sideCodeType,
  toggleDrawerTab,
  typeSideCode,
  type DrawerSide,
  type DrawerTabType,
} from '#app/drawer/index.ts';
import { useStore } from '#app/useStore.ts';
import { previewStore, usePreviewState } from '../preview/model/index.ts';

/** The right drawer of one page, and what the page can do with it. */
export interface DrawerHandle extends DrawerActions {
  readonly key: string;
  readonly state: DrawerState;
  /** What the user sees in it. Null also for a subagent. */
  readonly side: DrawerSide | null;
}

interface DrawerActions {
  /** Shows a side; null closes the drawer. */
  readonly setSide: (side: DrawerSide | null) => void;
  /** Closes the drawer if it shows the side already. */
  readonly toggleSide: (side: DrawerSide) => void;
  /** `param` tells apart subagents and previews. */
  readonly open: (type: DrawerTabType, param?: string) => void;
  readonly hide: () => void;
}

interface HeldSide {
  key: string;
  side: DrawerSide | null;
}

const CLOSED: DrawerState = { open: false, tabs: [] };
const selectNone = () => CLOSED;

/**
 * The drawer of a session, or of another key. A page without one, as in a pane of the split view, is
 * not `enabled`: it only remembers its side.
 */
export function useSessionDrawer(key: string, enabled: boolean): DrawerHandle {
  const store = useAppServices().stores.drawer;
  const state = useStore(store, enabled ? selectDrawer(key) : selectNone);
  usePreviewTabsInStep(store, key, state, enabled);

  const [held, setHeld] = useState<HeldSide>({ key, side: null });
  const actions = useMemo(
    () => (enabled ? drawerActions(store, key) : heldSideActions(key, setHeld)),
    [store, key, enabled],
  );
  const heldSide = held.key === key ? held.side : null;
  const side = enabled ? typeSideCode(activeDrawerType(state) ?? '') : heldSide;
  return useMemo(() => ({ key, state, side, ...actions }), [key, state, side, actions]);
}

/**
 * Gives each preview of the session a tab of its own. Follows the previews and not the drawer: a tab
 * that the user has just chosen there would otherwise be taken back before its preview is chosen too.
 */
function usePreviewTabsInStep(
  store: DrawerStore,
  key: string,
  { tabs }: DrawerState,
  enabled: boolean,
): void {
  const { pv } = usePreviewState(key);
  const ids = pv.tabs.map(({ id }) => id).join(' ');
  // A browser tab opened by its type alone, which gives way to the previews that there are.
  const hasNameless = tabs.some(({ id }) => id === drawerTab('preview').id);

  useLayoutEffect(() => {
    if (!enabled) return;
    const drawer = selectDrawer(key)(store.getState());
    const activeId = pv.active < 0 ? null : String(pv.active);
    const next = reconcilePreviewTabs(drawer, ids ? ids.split(' ') : [], activeId);
    if (next !== drawer) store.restore(key, next);
  }, [store, key, enabled, ids, pv.active, hasNameless]);
}

function drawerActions(store: DrawerStore, key: string): DrawerActions {
  const current = () => selectDrawer(key)(store.getState());
  const hide = () => store.setOpen(key, false);
  const show = (side: DrawerSide) => openDrawerTab(store, key, tabOfSide(current(), key, side));
  return {
    setSide: (side) => (side === null ? hide() : show(side)),
    toggleSide(side) {
      if (side !== 'preview') toggleDrawerTab(store, key, sideCodeType(side));
      else if (activeDrawerType(current()) === 'preview') hide();
      else show(side);
    },
    open: (type, param) => openDrawerTab(store, key, drawerTab(type, param)),
    hide,
  };
}

function tabOfSide({ tabs }: DrawerState, key: string, side: DrawerSide): DrawerTab {
  const type = sideCodeType(side);
  const { active } = previewStore.get(key).pv;
  if (type === 'preview' && active >= 0) return drawerTab(type, String(active));
  return tabs.find((tab) => tab.type === type) ?? drawerTab(type);
}

function heldSideActions(
  key: string,
  setHeld: (change: (held: HeldSide) => HeldSide) => void,
): DrawerActions {
  return {
    setSide: (side) => setHeld(() => ({ key, side })),
    toggleSide: (side) =>
      setHeld((held) => ({ key, side: held.key === key && held.side === side ? null : side })),
    open: () => undefined,
    hide: () => undefined,
  };
}
