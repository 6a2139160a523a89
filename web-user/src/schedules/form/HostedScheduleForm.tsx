import { PlanGuideCard, planGuideForError } from '#account/plan-guide/index.ts';
import { newestSessions, useShellActions } from '#app/shell/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { loadNewTaskModelChoice } from '#models/model-choice/remembered/index.ts';
import { ScheduleForm, type ScheduleFormHost, type ScheduleFormProps } from './ScheduleForm.tsx';
import { ScheduleModelRows } from './ScheduleModelRows.tsx';

/** The form anywhere inside the shell. */
export function HostedScheduleForm(props: Omit<ScheduleFormProps, 'host'>) {
  return <ScheduleForm host={useScheduleFormHost()} {...props} />;
}

export function useScheduleFormHost(): ScheduleFormHost {
  const { call } = useAppServices().api;
  const { sessions } = useShellActions();
  return {
    call,
    listSessions: () => newestSessions(sessions.getState().lists),
    guidanceOfError(error) {
      const guide = planGuideForError(error);
      return guide && <PlanGuideCard guide={guide} />;
    },
    loadChoice: loadNewTaskModelChoice,
    renderModelRows: (rows) => <ScheduleModelRows {...rows} />,
  };
}
