import type { Project, ProjectSource } from '@qd/contracts/project.ts';
import type { Translate } from '#kit/text/useT.ts';
import { sessionSide } from '../../sessions/sessionState.ts';
import { sidebarTexts } from '../sidebarTexts.ts';

/** The names of the project's repositories on GitHub. */
export function githubReposOf({ sources = [] }: Pick<Project, 'sources'>): string[] {
  return sources.flatMap(({ kind, repo_full_name }) =>
    kind === 'github' && repo_full_name ? [repo_full_name] : [],
  );
}

/** Where a project's files come from, in one line. */
export function projectSourceLine(project: Project, t: Translate): string {
  const repos = githubReposOf(project);
  if (repos.length > 0) return repos.join(', ');
  if (sessionSide(project) === 'local') return withPath(t(sidebarTexts.srcHere), project.dir);
  const upload = project.sources?.find(({ kind }: ProjectSource) => kind === 'upload');
  return upload ? withPath(t(sidebarTexts.srcUpload), upload.path) : t(sidebarTexts.srcFresh);
}

function withPath(text: string, path: string | undefined): string {
  return path ? `${text} · ${path}` : text;
}
