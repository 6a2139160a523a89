// The lists of projects and chats: what they hold, what may be moved where, and how they stay true.

export * from './model/chatRules.ts';
export * from './model/moveRules.ts';
export { githubReposOf, projectSourceLine } from './model/projectSourceLine.ts';
export {
  applyGroupPatches,
  isStandaloneSession,
  RECENTS,
  regroupPatch,
  sessionHomeGroup,
} from './model/sessionGroups.ts';
export * from './model/sidebarGroups.ts';
export * from './model/sidebarModel.ts';
export * from './model/statusMarks.ts';
export { legacySeenMarks } from './sync/legacySeenMarks.ts';
export { PER_PROJECT_LIMIT, RECENT_LIMIT } from './sync/sidebarLoads.ts';
export type { SidebarSync } from './sync/sidebarSync.ts';
export { SidebarSyncProvider, useSidebarSync } from './sync/SidebarSyncProvider.tsx';
export { browserPage, type PageActivity } from './sync/pageActivity.ts';
export { createStoredPrefs } from './sync/storedPrefs.ts';
export { useChatTitle } from './useChatTitle.ts';
export { useSessionsById } from './useSessionsById.ts';
export { sidebarTexts } from './sidebarTexts.ts';
