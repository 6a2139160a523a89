import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { useMemo } from 'react';
import { useAsyncData } from '#app/useAsyncData.ts';
import { createSchedulesLoader } from './loadSchedules.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

const NO_TASKS: readonly ScheduleTask[] = [];

/** The tasks of all listed projects. Nothing loads before those are known. */
export function useScheduleList({ call, projects }: Pick<SchedulesHost, 'call' | 'projects'>) {
  const projectIds = useMemo(
    () => projects.data?.map(({ project_id }) => project_id).toSorted(),
    [projects.data],
  );
  const load = useMemo(() => createSchedulesLoader(call), [call]);
  const { data, error, loading, reload, setData } = useAsyncData(
    async () => projectIds && load(projectIds),
    [load],
    [projectIds?.join()],
  );

  /** Shows a task as the service has answered it, or no longer, until the next load. */
  function put(taskId: string, ...now: ScheduleTask[]): void {
    setData((held = NO_TASKS) => [...held.filter(({ task_id }) => task_id !== taskId), ...now]);
  }

  const failure = projects.error ?? error;
  return {
    tasks: data ?? NO_TASKS,
    error: failure,
    isFirstLoad: !data && failure === undefined && (projects.loading || loading),
    reload,
    put,
    retry: () => void Promise.all([projects.reload(), reload()]),
  };
}
