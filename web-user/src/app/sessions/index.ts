// How sessions, their turns and their changes are shown, wherever that is.

export * from './changes.ts';
export { LineCount, lineCountText, type LineCounts } from './LineCount.tsx';
export { rightPanelTexts } from './rightPanelTexts.ts';
export * from './sessionOrder.ts';
export { projectDataDir } from './sessionLinks.ts';
export {
  isListedSession,
  activeRunStates,
  isCloudSessionLive,
  isSessionBusy,
  isSessionLive,
  needsUser,
  readOnlyReasonText,
  readOnlyTexts,
  statesInNeed,
} from './sessionState.ts';
export * from './sessionStatus.ts';
export * from './sessionTitle.ts';
export { setSessionTitleOverride, useSessionTitle, useShownTitle } from './sessionTitles.ts';
export { sessionViewTexts, ultracodeReasonTexts } from './sessionViewTexts.ts';
export * from './times.ts';
export * from './turnStatus.ts';
