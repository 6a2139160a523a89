import type { ListFilesResponse } from '@qd/contracts/projectFiles.ts';
import type { ApiClient } from '@qd/core/api/client.ts';

/** What a folder of the project holds; the project's own folder without a path. */
export function listFiles(
  api: Pick<ApiClient, 'call'>,
  projectId: string,
  path: string,
): Promise<ListFilesResponse> {
  return api.call('project.ListFiles', {
    project_id: projectId,
    ...(path && { path }),
  });
}
