// What can be done with a chat from its menu, wherever that opens, and by keys.

export { RenameDialog } from './RenameDialog.tsx';
export { RowSessionMenu, type RowSessionMenuProps } from './RowSessionMenu.tsx';
export { SessionMenu, type SessionMenuProps } from './SessionMenu.tsx';
export {
  useSessionCommands,
  type SessionCommands,
  type SessionOperation,
} from './useSessionCommands.ts';
