// The transcript of a session, and what other features need of it.

export {
  exportTranscriptMarkdown,
  type TranscriptExportOptions,
} from './export/exportTranscript.ts';
export type { TimelineHandle } from './list/timelineHandle.ts';
export { answerTextBefore } from './results/index.ts';
export type {
  AnswerEnv,
  EditEnv,
  FileDiff,
  NotesEnv,
  PlanOwner,
  PlusEnv,
  UserEnv,
} from './rows/rowContexts.ts';
export type { RowProps, RowRendererMap } from './rows/rowRenderer.ts';
export { Timeline, type TimelineProps } from './Timeline.tsx';
export { toolActivitySummary, toolKindOf, type ToolKind } from './tools/index.ts';
