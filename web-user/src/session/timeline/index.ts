// The transcript of a session, and what other features need of it.

export { exportTranscriptMarkdown } from './export/exportTranscript.ts';
export { scrollToTimelineItem } from './list/scrollToTimelineItem.ts';
export { stripMarkdown } from './find/stripMarkdown.ts';
export type { TimelineHandle } from './list/timelineHandle.ts';
export { Note, NoteLine } from './notes/Note.tsx';
export { PlanGateCard } from './notes/PlanGateCard.tsx';
export { answerTextBefore } from './results/index.ts';
export {
  UserContext,
  type AnswerEnv,
  type EditEnv,
  type FileDiff,
  type NotesEnv,
  type UserEnv,
} from './rows/rowContexts.ts';
export type { RowOf, RowProps, RowRendererMap } from './rows/rowRenderer.ts';
export { RunHead } from './rows/RunHead.tsx';
export { RunPart } from './rows/RunPart.tsx';
export { rememberUrl, useSignedUrl, type SignUrl } from './signedUrls.ts';
export { spawnNoteText } from './spawnNoteText.ts';
export { Timeline, type TimelineProps } from './Timeline.tsx';
export { planStatusTexts } from './tools/PlanItem.tsx';
export { isFinishedEdit, toolActivitySummary } from './tools/index.ts';
export { OwnMessage } from './user/OwnMessage.tsx';
export { UserBubble } from './user/UserBubble.tsx';
export { isEditableUserRow } from './user/UserMessage.tsx';
export { userRowTexts } from './userRowTexts.ts';
