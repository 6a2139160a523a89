// What the signed-in shell keeps for all of its pages.

export type { SidebarSyncPort } from './advanceSeenMarks.ts';
export {
  peekFirstMessage,
  stashFirstMessage,
  takeFirstMessage,
  type FirstMessage,
} from './firstMessage.ts';
export {
  dropHandoffDraft,
  getHandoffDraft,
  handoffDraft,
  type HandoffDraft,
} from './handoffDrafts.ts';
export { PageHeader, type PageHeaderProps } from './PageHeader.tsx';
export { byNewest, uniqueSessions } from './sessionLists.ts';
export {
  ShellContextProvider,
  useShell,
  useShellActions,
  useShowToast,
  type PendingNewTask,
  type RenameOptions,
  type SessionMenuExtras,
  type SessionMenuRequest,
  type SessionMoveRequest,
  type SettingsBack,
  type ShellActions,
  type ShellSessions,
  type ShellValue,
} from './shellContext.tsx';
export { useShellData } from './useShellData.ts';
export type { ShellToast } from './useShellToast.ts';
