/*
 * Loads a workspace's projects through `useAsyncData`, with the service call and the workspace id
 * as its dependencies.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { Services } from '#app/services/services.ts';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';

/** The projects of a workspace, in the service's order. */
export function useWorkspaceProjects(
  call: Services['call'],
  workspaceId: string,
): AsyncData<Project[]> {
  return useAsyncData(async () => {
    // An answer without `projects` counts as an empty list.
    const { projects = [] } = await call('project.ListProjects', {
      workspace_id: workspaceId,
    });
    return projects;
  }, [call, workspaceId]);
}
