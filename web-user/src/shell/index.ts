// What the signed-in shell keeps for all of its pages.

export {
  ShellContextProvider,
  useShell,
  useShellActions,
  useShowToast,
  type PendingNewTask,
  type SettingsBack,
  type ShellActions,
  type ShellSessions,
  type ShellValue,
} from './shellContext.tsx';
