import type { DrawerState, DrawerTab } from '@qd/core/stores/drawer.ts';
import { activeDrawerTab } from '#app/drawer/index.ts';

/** What a session's page can show of the tabs that features open in its drawer. */
export interface DrawerLimits {
  /** The session stands in the split view, without a drawer. */
  pane: boolean;
  sideChatOk: boolean;
  serverOk: boolean;
}

/** What has been opened in a drawer and can't stay there as it is. */
export type OpenedTabs =
  /** Browser tabs that name an address, in place of a preview of the session. */
  | { kind: 'addresses'; tabs: readonly DrawerTab[] }
  /** In a pane, which shows the side chat in its own way and the cloud server not at all. */
  | { kind: 'pane'; tabs: readonly DrawerTab[]; wantsSideChat: boolean }
  | {
      kind: 'drawer';
      /** The session may not have them. */
      refused: readonly DrawerTab[];
      /** The cloud server's tab, with the request to take the server over. */
      takeover?: { tab: DrawerTab; isNew: boolean };
    };

/** Nothing when all can stay. */
export function judgeOpenedTabs(
  now: DrawerState,
  before: DrawerState,
  { pane, sideChatOk, serverOk }: DrawerLimits,
): OpenedTabs | undefined {
  const isNew = ({ id }: DrawerTab) => !before.tabs.some((tab) => tab.id === id);
  const opened = now.tabs.filter(isNew);

  const addresses = opened.filter((tab) => addressOfTab(tab) !== undefined);
  if (addresses.length > 0) return { kind: 'addresses', tabs: addresses };

  if (pane) {
    const tabs = opened.filter(isSideChatOrServer);
    // One that was there already only comes to the front.
    const hasMoved = now.open !== before.open || now.activeTabId !== before.activeTabId;
    const active = activeDrawerTab(now);
    const isChosen = hasMoved && active !== undefined && isSideChatOrServer(active);
    const asked = isChosen ? [...tabs, active] : tabs;
    if (asked.length === 0) return undefined;
    const isSideChat = asked.some(({ type }) => type === 'sideChat');
    return { kind: 'pane', tabs, wantsSideChat: isSideChat && sideChatOk };
  }

  const refused = opened.filter(
    ({ type }) => (type === 'sideChat' && !sideChatOk) || (type === 'computer' && !serverOk),
  );
  const asking = now.tabs.find(
    (tab) => tab.type === 'computer' && tab.params.takeover === true && !refused.includes(tab),
  );
  return { kind: 'drawer', refused, takeover: asking && { tab: asking, isNew: isNew(asking) } };
}

/**
 * The drawer as if some tabs had never been opened. Those that they pushed out stand in their places
 * again.
 */
export function withoutOpened(
  { tabs }: DrawerState,
  opened: readonly DrawerTab[],
  before: DrawerState,
): DrawerState {
  const kept = tabs.filter((tab) => !opened.includes(tab));
  const currentOf = ({ id }: DrawerTab) => kept.find((tab) => tab.id === id);
  const isComplete = opened.length === 0 || before.tabs.every(currentOf);
  const added = kept.filter(({ id }) => !before.tabs.some((tab) => tab.id === id));
  const all = isComplete ? kept : [...before.tabs.map((tab) => currentOf(tab) ?? tab), ...added];

  const active = all.find(({ id }) => id === before.activeTabId) ?? all[0];
  return { open: before.open, tabs: all, activeTabId: active?.id };
}

export function addressOfTab({ type, params }: DrawerTab): string | undefined {
  const { url, tabId } = params;
  return type === 'preview' && typeof url === 'string' && !tabId ? url : undefined;
}

function isSideChatOrServer({ type }: DrawerTab): boolean {
  return type === 'sideChat' || type === 'computer';
}
