import type { Project } from '@qd/contracts/project.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { useMemo } from 'react';
import { useAsyncData, type AsyncData } from '../useAsyncData.ts';
import { useInterval } from '#kit/ui/index.ts';
import { reuseRecords } from './reuseRecords.ts';

const POLL_MS = 3000;

/** The workspace's projects, followed closely while one of them is being prepared. */
export function useProjects(
  call: ApiClient['call'],
  workspaceId: string,
): AsyncData<readonly Project[]> {
  const load = useMemo(() => createProjectLoader(call, workspaceId), [call, workspaceId]);
  const projects = useAsyncData(load, [load]);
  const { data = [], loading, reload } = projects;
  useInterval(() => void reload(), POLL_MS, data.some(isProjectBeingPrepared) && !loading);
  return projects;
}

/** Its state will change by itself soon. */
export function isProjectBeingPrepared({ state, run_location, env_status }: Project): boolean {
  return (
    state === 'creating' ||
    state === 'initializing' ||
    (run_location !== 'local' && env_status === 'running')
  );
}

/** Gives the same list as before while no project has changed. */
function createProjectLoader(call: ApiClient['call'], workspace_id: string) {
  let held: readonly Project[] = [];
  return async () => {
    const { projects = [] } = await call<{ projects?: Project[] }>('project.ListProjects', {
      workspace_id,
    });
    held = reuseRecords(held, projects, ({ project_id }) => project_id);
    return held;
  };
}
