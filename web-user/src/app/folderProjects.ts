import type { Project } from '@qd/contracts/project.ts';
import { compareTexts } from '@qd/core/text.ts';

const UNUSABLE_STATES = ['creating', 'failed', 'deleted'];

/** The projects in folders of one computer, by the digest of the folder's path. Of several, the newest. */
export function projectsByFolder(
  projects: readonly Project[],
  deviceId: string,
): ReadonlyMap<string, Project> {
  const oldestFirst = projects
    .filter(
      ({ run_location, local_device_id, state = '' }) =>
        run_location === 'local' &&
        local_device_id === deviceId &&
        !UNUSABLE_STATES.includes(state),
    )
    .toSorted((a, b) => compareTexts(a.created_at, b.created_at));
  return new Map(
    oldestFirst.flatMap((project) =>
      project.local_path_hash ? [[project.local_path_hash, project]] : [],
    ),
  );
}
