import type { Project } from '@qd/contracts/project.ts';
import type { ApiClient } from '@qd/core/api/client.ts';

/** The cloud has no copy of the project. */
export function isLocalOnly({ run_location, cloud_attach }: Project): boolean {
  return run_location === 'local' && cloud_attach !== 'attached';
}

/** Asks the service. */
export async function isProjectLocalOnly(
  { call }: Pick<ApiClient, 'call'>,
  project_id: string,
): Promise<boolean> {
  try {
    return isLocalOnly(await call('project.GetProject', { project_id }));
  } catch {
    // The move itself finds out.
    return false;
  }
}
