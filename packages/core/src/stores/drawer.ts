import { lookUp } from '../lookUp.ts';
import { createStore, withEntry, type Store } from './store.ts';

/** The right-hand drawers: one for each session, all with the same layout. */
export interface DrawersState {
  /** By session id. Pages outside a session keep theirs under a key of their own. */
  readonly bySession: Readonly<Record<string, DrawerState>>;
  readonly layout?: DrawerLayout;
}

export interface DrawerState {
  readonly open: boolean;
  readonly tabs: readonly DrawerTab[];
  readonly activeTabId?: string;
}

export interface DrawerTab {
  /** Unique within one drawer. */
  readonly id: string;
  /** The type of a registered tab. */
  readonly type: string;
  readonly params: DrawerTabParams;
  /** Rises with every tab opened. Missing on tabs brought back from storage. */
  readonly openSeq?: number;
}

export type DrawerTabParams = Readonly<Record<string, unknown>>;

/** Widths are in pixels. */
export interface DrawerLayout {
  readonly width?: number;
  readonly maximized?: boolean;
  /** The width to return to when the drawer is no longer maximized. */
  readonly restoreWidth?: number;
}

export interface OpenTabOptions {
  /** Several tabs of the type may be open, told apart by id. Otherwise the type is the id. */
  multiple?: boolean;
  /** In a strip with this many tabs, the new one takes the place of the one opened earliest. */
  maxTabs?: number;
}

export interface DrawerStore extends Store<DrawersState> {
  /** Shows the tab, as a new one or in place of the one with the same id. */
  openTab: (
    sessionKey: string,
    tab: Pick<DrawerTab, 'id' | 'type' | 'params'>,
    options?: OpenTabOptions,
  ) => void;
  closeTab: (sessionKey: string, tabId: string) => void;
  setActiveTab: (sessionKey: string, tabId: string) => void;
  setOpen: (sessionKey: string, open: boolean) => void;
  /** Replaces the whole drawer. */
  restore: (sessionKey: string, drawer: DrawerState) => void;
  setLayoutWidth: (width: number) => void;
  /** `width` is the one to return to later. */
  setLayoutMaximized: (maximized: boolean, width?: number) => void;
  restoreLayout: (layout: DrawerLayout) => void;
}

const CLOSED_DRAWER: DrawerState = { open: false, tabs: [] };
const EMPTY_LAYOUT: DrawerLayout = {};

export function createDrawerStore(): DrawerStore {
  const store = createStore<DrawersState>({ bySession: {} });
  let lastOpenSeq = 0;

  function change(sessionKey: string, update: (drawer: DrawerState) => DrawerState): void {
    store.setState((state) => {
      const drawer = selectDrawer(sessionKey)(state);
      const next = update(drawer);
      return next === drawer ? {} : { bySession: withEntry(state.bySession, sessionKey, next) };
    });
  }

  function changeLayout(update: (layout: DrawerLayout) => DrawerLayout): void {
    store.setState((state) => {
      const layout = selectDrawerLayout(state);
      const next = update(layout);
      return next === layout ? {} : { layout: next };
    });
  }

  return {
    ...store,
    openTab(sessionKey, { id, type, params }, { multiple = false, maxTabs = 0 } = {}) {
      change(sessionKey, (drawer) => {
        const tabId = multiple ? id : type;
        const held = drawer.tabs.find((tab) => tab.id === tabId);
        if (held) return showTab(drawer, held, params);
        lastOpenSeq += 1;
        return addTab(drawer, { id: tabId, type, params, openSeq: lastOpenSeq }, maxTabs);
      });
    },
    closeTab: (sessionKey, tabId) => change(sessionKey, (drawer) => closeTab(drawer, tabId)),
    setActiveTab: (sessionKey, tabId) =>
      change(sessionKey, (drawer) =>
        drawer.activeTabId !== tabId && drawer.tabs.some((tab) => tab.id === tabId)
          ? { ...drawer, activeTabId: tabId }
          : drawer,
      ),
    setOpen: (sessionKey, open) =>
      change(sessionKey, (drawer) => (drawer.open === open ? drawer : { ...drawer, open })),
    restore: (sessionKey, drawer) => change(sessionKey, () => drawer),
    setLayoutWidth: (width) =>
      changeLayout((layout) => (layout.width === width ? layout : { ...layout, width })),
    setLayoutMaximized: (maximized, width) =>
      changeLayout((layout) => (maximized ? maximize(layout, width) : endMaximized(layout))),
    restoreLayout: (layout) => changeLayout(() => layout),
  };
}

export function selectDrawer(sessionKey: string) {
  return (state: DrawersState): DrawerState => lookUp(state.bySession, sessionKey) ?? CLOSED_DRAWER;
}

export function selectDrawerLayout(state: DrawersState): DrawerLayout {
  return state.layout ?? EMPTY_LAYOUT;
}

/** Brings an open tab to the front, with new parameters where they differ. */
function showTab(drawer: DrawerState, held: DrawerTab, params: DrawerTabParams): DrawerState {
  const isSame = held.params === params;
  if (isSame && drawer.open && drawer.activeTabId === held.id) return drawer;

  const tabs = isSame
    ? drawer.tabs
    : drawer.tabs.map((tab) => (tab === held ? { ...tab, params } : tab));
  return { open: true, tabs, activeTabId: held.id };
}

/** Puts a new tab right after the active one. */
function addTab(drawer: DrawerState, tab: DrawerTab, maxTabs: number): DrawerState {
  const isFull = maxTabs > 0 && drawer.tabs.length >= maxTabs;
  const tabs = isFull ? withoutEarliest(drawer) : drawer.tabs;
  const activeIndex = tabs.findIndex(({ id }) => id === drawer.activeTabId);
  const index = activeIndex === -1 ? tabs.length : activeIndex + 1;
  return { open: true, tabs: tabs.toSpliced(index, 0, tab), activeTabId: tab.id };
}

/** The strip without the tab that was opened earliest. The active one stays. */
function withoutEarliest({ tabs, activeTabId }: DrawerState): readonly DrawerTab[] {
  const [earliest] = tabs
    .filter((tab) => tab.id !== activeTabId)
    .toSorted((a, b) => (a.openSeq ?? 0) - (b.openSeq ?? 0));
  return tabs.filter((tab) => tab !== earliest);
}

/** Closes a tab; the tab that moves into its place becomes active. */
function closeTab(drawer: DrawerState, tabId: string): DrawerState {
  const index = drawer.tabs.findIndex((tab) => tab.id === tabId);
  if (index === -1) return drawer;

  const tabs = drawer.tabs.toSpliced(index, 1);
  const activeTabId =
    drawer.activeTabId === tabId ? (tabs[index] ?? tabs.at(-1))?.id : drawer.activeTabId;
  return { open: drawer.open && tabs.length > 0, tabs, activeTabId };
}

function maximize(layout: DrawerLayout, width: number | undefined): DrawerLayout {
  const restoreWidth = width ?? layout.restoreWidth ?? layout.width;
  if (layout.maximized && layout.restoreWidth === restoreWidth) return layout;
  return { ...layout, maximized: true, restoreWidth };
}

function endMaximized(layout: DrawerLayout): DrawerLayout {
  if (!layout.maximized) return layout;
  return { width: layout.restoreWidth ?? layout.width, maximized: false };
}
