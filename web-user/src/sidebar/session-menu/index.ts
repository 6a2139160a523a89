// What can be done with a chat from its menu, wherever that opens, and by keys.

export { RenameDialog } from './RenameDialog.tsx';
export { RowSessionMenu } from './RowSessionMenu.tsx';
export { SessionMenu } from './SessionMenu.tsx';
export { useSessionCommands } from './useSessionCommands.ts';
