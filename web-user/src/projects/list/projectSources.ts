import type { Project } from '@qd/contracts/project.ts';
import type { IconName } from '#kit/ui/index.ts';

type Sourced = Pick<Project, 'sources'>;

/** The names of the repositories and folders that a project was made of. */
export function projectSourceNames({ sources = [] }: Sourced): string {
  return sources
    .map(({ repo_full_name, local_display_name, path }) =>
      [repo_full_name, local_display_name, path].find(Boolean),
    )
    .filter(Boolean)
    .join(', ');
}

export function projectSourceIcon({ sources = [] }: Sourced): IconName {
  return sources[0]?.kind === 'github' ? 'github' : 'folder';
}
