// The right drawer: its tabs, its width, and what other features need to open something in it.

export type { DrawerTabFace } from './drawerFaces.tsx';
export { DrawerPanel, type DrawerPanelProps } from './DrawerPanel.tsx';
export {
  activeDrawerTab,
  activeDrawerType,
  drawerTab,
  hasHiddenTabs,
  HOME_DRAWER_KEY,
  openDrawerTab,
  sideCodeType,
  tabInstanceKey,
  toggleDrawerTab,
  typeSideCode,
  type DrawerSide,
  type DrawerTabType,
} from './drawerTabs.ts';
export { DEFAULT_DRAWER_WIDTH, type DragZone } from './drawerWidths.ts';
export { useOpenItems, type DrawerMenuGroup, type DrawerMenuItem } from './NewTabMenu.tsx';
export { reconcilePreviewTabs } from './previewTabs.ts';
export { useDrawerResize } from './useDrawerResize.ts';
