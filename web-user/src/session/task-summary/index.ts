// What has become of a session's task so far: a card beside the chat, and the button for it.

export { TaskSummary } from './TaskSummary.tsx';
export { TaskSummaryButton } from './TaskSummaryButton.tsx';
export { dragTaskSummary, taskSummaries } from './taskSummaryState.ts';
