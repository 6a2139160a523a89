import type { ProjectCommit } from '@qd/contracts/commit.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';

/** The newest commit that touches the path; of the whole project without one. Null when there is none. */
export function useLatestCommit(projectId: string, path = ''): AsyncData<ProjectCommit | null> {
  const { api } = useAppServices();
  return useAsyncData(() => latestCommit(api, projectId, path), [api, projectId, path]);
}

export async function latestCommit(
  api: Pick<ApiClient, 'call'>,
  projectId: string,
  path: string,
): Promise<ProjectCommit | null> {
  const { commits } = await api.call('project.ListCommits', {
    project_id: projectId,
    ...(path && { path }),
    page: { limit: 1 },
  });
  return commits[0] ?? null;
}
