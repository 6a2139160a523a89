// The frame around the signed-in interface, and the places in it that pages fill.

export { AppFrame } from './AppFrame.tsx';
export { inertProps } from './inertProps.ts';
export { hasTitlebar, TitlebarPortal } from './titlebarSlots.tsx';
export { useSidebarCollapsed, type SidebarState } from './useSidebarCollapsed.ts';
export { usePageActivity } from './usePageActivity.ts';
