import type { Project } from '@qd/contracts/project.ts';
import type { ApiClient } from '@qd/core/api/client.ts';

/** The cloud has no copy of the project. */
export async function isProjectLocalOnly(
  { call }: Pick<ApiClient, 'call'>,
  project_id: string,
): Promise<boolean> {
  try {
    const project = await call<Project>('project.GetProject', { project_id });
    return project.run_location === 'local' && project.cloud_attach !== 'attached';
  } catch {
    // The move itself finds out.
    return false;
  }
}
