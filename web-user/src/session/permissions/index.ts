// What an agent may do without asking, and how the user changes it.

export { FullAccessIntroDialog } from './FullAccessIntroDialog.tsx';
export { clampPermissionMode, permissionCapOf } from './permissionModes.ts';
export { PermissionPicker, type PermissionPickerProps } from './PermissionPicker.tsx';
export { useSessionPermission } from './useSessionPermission.ts';
