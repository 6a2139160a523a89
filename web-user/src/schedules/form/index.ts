// The sheet in which scheduled tasks are made and changed.

export type { ListedProject, ScheduleFormDraft } from './formState.ts';
export { HostedScheduleForm, useScheduleFormHost } from './HostedScheduleForm.tsx';
export { ScheduleForm, type ScheduleFormHost, type ScheduleFormProps } from './ScheduleForm.tsx';
