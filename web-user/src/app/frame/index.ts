// The frame around the signed-in interface, and the places in it that pages fill.

export { AppFrame, type AppFrameProps, type NarrowParts } from './AppFrame.tsx';
export { inertProps } from './inertProps.ts';
export type { NavItem } from './Rail.tsx';
export { hasTitlebar, TitlebarPortal } from './titlebarSlots.tsx';
export { useSidebarCollapsed, type SidebarState } from './useSidebarCollapsed.ts';
export { usePageActivity } from './usePageActivity.ts';
