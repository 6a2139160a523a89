// The road of a task from its page to its chat.

export { sendTask, type TaskSender } from './sendTask.ts';
export { dropSession, giveToChat, sessionOf } from './taskSession.ts';
export { parseTaskForm, type TaskForm } from './taskForm.ts';
