// How the first message of a task becomes a session.

export type { NewTaskFlowHost, SessionBeginning } from './flowHost.ts';
export type { NewTaskFlow, NewTaskFlowState } from './newTaskFlow.ts';
export { heldFormOf, parseHeldForm, type HeldForm } from './newTaskForm.ts';
export { useNewTaskFlow } from './useNewTaskFlow.ts';
