// The sheets that make projects. They need a host, which the shell gives them.

export { NewLocalProjectSheet } from './NewLocalProjectSheet.tsx';
export { NewProjectSheet, type NewProjectSheetProps } from './NewProjectSheet.tsx';
export type { ProjectImportHost } from './projectImportHost.ts';
