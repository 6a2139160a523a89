// What an agent proposes to run by itself, in the chat where it says so.

export { SCHEDULE_ROW_RENDERERS } from './ScheduleDraftRow.tsx';
