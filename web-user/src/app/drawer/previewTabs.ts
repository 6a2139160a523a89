import type { DrawerState, DrawerTab } from '@qd/core/stores/drawer.ts';
import { activeDrawerTab, drawerTab, tabInstanceKey } from './drawerTabs.ts';

/**
 * Keeps the drawer's preview tabs in step with the previews that a session has open, and in their
 * order. A tab without a preview of its own stays only while there is none. Nothing happens to a
 * drawer without previews.
 */
export function reconcilePreviewTabs(
  drawer: DrawerState,
  previewIds: readonly string[],
  activePreviewId: string | null,
): DrawerState {
  const firstIndex = drawer.tabs.findIndex(isPreview);
  if (firstIndex === -1) return drawer;

  const kept = drawer.tabs.filter((tab) => {
    const key = tabInstanceKey(tab);
    return !isPreview(tab) || (key === '' ? previewIds.length === 0 : previewIds.includes(key));
  });
  const missing = previewIds
    .map((id) => drawerTab('preview', id))
    .filter(({ id }) => !kept.some((tab) => tab.id === id));
  const lastIndex = kept.findLastIndex(isPreview);
  const all = kept.toSpliced(lastIndex === -1 ? firstIndex : lastIndex + 1, 0, ...missing);
  const placeOf = (tab: DrawerTab) => previewIds.indexOf(tabInstanceKey(tab));
  const previews = all.filter(isPreview).toSorted((a, b) => placeOf(a) - placeOf(b));
  const tabs = all.map((tab) => (isPreview(tab) ? previews.shift()! : tab));

  const activeTabId = chooseActive(drawer, tabs, activePreviewId)?.id;
  const isSame =
    activeTabId === drawer.activeTabId &&
    tabs.length === drawer.tabs.length &&
    tabs.every((tab, index) => tab === drawer.tabs[index]);
  return isSame ? drawer : { open: drawer.open && tabs.length > 0, tabs, activeTabId };
}

function chooseActive(
  drawer: DrawerState,
  tabs: readonly DrawerTab[],
  activePreviewId: string | null,
): DrawerTab | undefined {
  const active = activeDrawerTab(drawer);
  const held = tabs.find(({ id }) => id === drawer.activeTabId);
  if (!active || !isPreview(active)) return held ?? tabs[0];

  const previews = tabs.filter(isPreview);
  const wanted = previews.find((tab) => tabInstanceKey(tab) === activePreviewId);
  return wanted ?? held ?? previews[0] ?? tabs[0];
}

function isPreview({ type }: DrawerTab): boolean {
  return type === 'preview';
}
