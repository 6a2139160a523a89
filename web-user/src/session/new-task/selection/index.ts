// Where a new task runs and in which project: what goes together, and what the user chose last.

export { isLocalProject, isOnThisComputer } from './context.ts';
export type { Host, SelectionContext } from './context.ts';
export { defaultHost, normaliseHost, resolveHost } from './hosts.ts';
export type { NewSessionPrefs } from './newSessionPrefs.ts';
export { newSessionPrefsStoreOf } from './newSessionPrefsStore.ts';
export type { ProjectReason } from './projects.ts';
export { sendCheck, type SendCheck } from './selection.ts';
export { useNewSessionPrefs, type NewSessionChoices } from './useNewSessionPrefs.ts';
