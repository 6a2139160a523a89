// What the lists of projects and chats hold, in which order, and what may be moved where.

export * from './model/chatRules.ts';
export * from './model/moveRules.ts';
export * from './model/sessionGroups.ts';
export * from './model/sidebarGroups.ts';
export * from './model/sidebarModel.ts';
export * from './model/statusMarks.ts';
export { sidebarTexts } from './sidebarTexts.ts';
