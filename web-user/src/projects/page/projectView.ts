import type { Project } from '@qd/contracts/project.ts';

/** What the page of a project can show. */
export type ProjectView = 'home' | 'settings' | 'commits' | 'tree';

/** The view that the last part of the page's address names. */
export function projectPageView(tab: string | undefined): ProjectView {
  return tab === 'settings' || tab === 'commits' || tab === 'tree' ? tab : 'home';
}

/** The branch whose files and commits the page shows. */
export function projectBranch({
  default_branch,
  sources = [],
}: Pick<Project, 'default_branch' | 'sources'>): string {
  const ofGithub = sources.find(({ kind, ref }) => kind === 'github' && ref);
  return default_branch || (ofGithub ?? sources.find(({ ref }) => ref))?.ref || 'main';
}

/** Without slashes at its ends. */
export function cleanTreePath(path: string | null): string {
  return (path ?? '').replace(/^\/+|\/+$/g, '');
}
