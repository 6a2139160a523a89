// What the signed-in shell keeps for all of its pages.

export { PageHeader, type PageHeaderProps } from './PageHeader.tsx';
export { newestSessions, type ShellSessions, type ShellSessionsReader } from './sessionLists.ts';
export { useSettingsBack } from './settingsBack.ts';
export {
  ShellContextProvider,
  useShellActions,
  useShowToast,
  type HasPage,
  type RenameOptions,
  type SessionMenuExtras,
  type SessionMenuRequest,
  type SessionMoveRequest,
  type ShellValue,
} from './shellContext.tsx';
export { reuseRecords } from './reuseRecords.ts';
export { useAnySession } from './useAnySession.ts';
export { useIsAsked } from './useIsAsked.ts';
export { isProjectBeingPrepared, type ShellProjects } from './useProjects.ts';
export { useShellData } from './useShellData.ts';
export { useShellSessions } from './useShellSessions.ts';
