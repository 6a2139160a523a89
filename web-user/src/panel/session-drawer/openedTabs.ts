import type { DrawerState, DrawerTab } from '@qd/core/stores/drawer.ts';

/** The drawer of a session as it was when its tabs were last looked at. */
export interface DrawerSnapshot {
  readonly sessionId: string;
  readonly drawer: DrawerState;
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

/** A browser tab that names an address, in place of a preview of the session. */
export function addressOfTab({ type, params }: DrawerTab): string | undefined {
  const isAddress = type === 'preview' && typeof params.url === 'string' && !params.tabId;
  return isAddress ? (params.url as string) : undefined;
}
