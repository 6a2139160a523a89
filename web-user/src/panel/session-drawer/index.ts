// The right drawer of a session's page, and what its tabs know of the session.

export {
  SessionDrawerContextProvider,
  useSeenKey,
  useSessionDrawerContext,
  type AskAgent,
  type DrawerSubagents,
  type FocusFile,
  type SessionDrawerContext,
} from './context.ts';
export { DrawerHost } from './DrawerHost.tsx';
export { registerDrawerTab } from './drawerTabKinds.tsx';
export { SessionPageDrawer } from './SessionPageDrawer.tsx';
export { showChangesAt } from './showChangesAt.ts';
export { SubagentTabView } from './SubagentTabView.tsx';
export { useDrawerTabReconciler } from './useDrawerTabReconciler.ts';
export { usePreviewPortsAutoOpen } from './usePreviewPortsAutoOpen.ts';
export { useSessionDrawer, type DrawerHandle } from './useSessionDrawer.ts';
