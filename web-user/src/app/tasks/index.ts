// Tasks that were sent and have no chat yet.

export {
  NEW_TASK_KEY,
  changedDraftKey,
  taskDraftKey,
  taskPath,
  taskTitle,
  type OpenPlace,
  type PendingTask,
  type StagedFile,
  type TaskMessage,
} from './pendingTask.ts';
export {
  chatOfTask,
  isExpected,
  pendingTasksOf,
  useIsPending,
  usePendingTaskList,
  usePendingTasks,
  type PendingTasks,
} from './pendingTasks.ts';
export { isStorable } from './storedTask.ts';
