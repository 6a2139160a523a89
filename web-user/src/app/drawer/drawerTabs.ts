import {
  selectDrawer,
  type DrawerState,
  type DrawerStore,
  type DrawerTab,
} from '@qd/core/stores/drawer.ts';

/**
 * The kinds of tabs that the right drawer knows. Features register what each shows. `computer` is the
 * cloud server, as stored drawers have it.
 */
export const DRAWER_TAB_TYPES = [
  'changes',
  'files',
  'preview',
  'computer',
  'sideChat',
  'subagent',
] as const;
export type DrawerTabType = (typeof DRAWER_TAB_TYPES)[number];

/** The drawer of the new-task page, which belongs to no session. */
export const HOME_DRAWER_KEY = '__home';

/** Short names of the types that have one tab each. */
const TYPE_BY_SIDE = {
  changes: 'changes',
  files: 'files',
  desk: 'computer',
  preview: 'preview',
  side: 'sideChat',
} as const satisfies Record<string, DrawerTabType>;
export type DrawerSide = keyof typeof TYPE_BY_SIDE;

/** A tab to open. `key` tells apart subagents and previews, of which there may be several. */
export function drawerTab(type: DrawerTabType, key = ''): DrawerTab {
  switch (type) {
    case 'subagent':
      return { id: `subagent:${key}`, type, params: { toolCallId: key } };
    case 'preview':
      return { id: `preview:${key}`, type, params: key ? { tabId: key } : {} };
    default:
      return { id: type, type, params: {} };
  }
}

/** The key that `drawerTab` made the tab with. */
export function tabInstanceKey({ id, type, params }: DrawerTab): string {
  if (type === 'subagent') return typeof params.toolCallId === 'string' ? params.toolCallId : '';
  const prefix = 'preview:';
  return type === 'preview' && id.startsWith(prefix) ? id.slice(prefix.length) : '';
}

export function activeDrawerTab({ tabs, activeTabId }: DrawerState): DrawerTab | undefined {
  return tabs.find(({ id }) => id === activeTabId);
}

/** What the user sees in the drawer; null when it is closed. */
export function activeDrawerType(drawer: DrawerState): string | null {
  return (drawer.open && activeDrawerTab(drawer)?.type) || null;
}

/** Whether opening the drawer would show something. */
export function hasHiddenTabs({ open, tabs }: DrawerState): boolean {
  return !open && tabs.length > 0;
}

/** Shows the tab. One that is open already keeps what it shows. */
export function openDrawerTab(store: DrawerStore, key: string, tab: DrawerTab): void {
  const held = selectDrawer(key)(store.getState()).tabs.find(({ id }) => id === tab.id);
  store.openTab(key, held ?? tab, { multiple: true });
}

/** Closes the drawer when it shows the type already. Otherwise a tab of the type comes to the front. */
export function toggleDrawerTab(
  store: DrawerStore,
  key: string,
  type: DrawerTabType,
  make: () => DrawerTab = () => drawerTab(type),
): void {
  const drawer = selectDrawer(key)(store.getState());
  if (activeDrawerType(drawer) === type) store.setOpen(key, false);
  else openDrawerTab(store, key, drawer.tabs.find((tab) => tab.type === type) ?? make());
}

export function sideCodeType(side: DrawerSide): DrawerTabType {
  return TYPE_BY_SIDE[side];
}

/** Null for the types that have no short name. */
export function typeSideCode(type: string): DrawerSide | null {
  const sides = Object.keys(TYPE_BY_SIDE) as DrawerSide[];
  return sides.find((side) => TYPE_BY_SIDE[side] === type) ?? null;
}
