// The sheet in which scheduled tasks are made and changed.

export type { ScheduleFormDraft } from './formState.ts';
export { HostedScheduleForm, useScheduleFormHost } from './HostedScheduleForm.tsx';
export { ScheduleForm, type ScheduleFormHost } from './ScheduleForm.tsx';
