/*
 * Fills the general project actions menu with what the sidebar knows of one project. It works out
 * the repository, whether the folder can be revealed here and how chats are archived, and passes
 * the remaining props through untouched. An action that isn't possible is handed over as
 * undefined.
 */
import type { Project } from '@qd/contracts/project.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePlatformTerms } from '#app/platformHooks.ts';
import { useShowToast } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import {
  canRevealProject,
  githubUrl,
  ProjectActionsMenu,
  revealErrorText,
  type ProjectActionsMenuProps,
} from '#projects/list/index.ts';
import { useArchiveChats } from './useArchiveChats.ts';
import type { ProjectDetails } from './useProjectDetails.ts';

export interface ProjectMenuProps extends Pick<
  ProjectActionsMenuProps,
  'anchor' | 'at' | 'onClose' | 'onEdit' | 'onPin'
> {
  project: Project;
  details: ProjectDetails;
  /** This computer can use the project. */
  isHere: boolean;
}

export function ProjectMenu({ project, details, isHere, ...menu }: ProjectMenuProps) {
  const { project_id: id, name = id, pinned = false } = project;
  const t = useT();
  const showToast = useShowToast();
  const { fileManager } = usePlatformTerms();
  const { localProjects, openExternal } = useAppServices().platform;
  // The loaded details win over the list's project as a whole. The first GitHub source that has a
  // name is taken, even if there are several.
  const repo = (details.project ?? project).sources?.find(
    ({ kind, repo_full_name }) => kind === 'github' && repo_full_name,
  )?.repo_full_name;

  // Without `localProjects` nothing happens; a failure ends as a toast that uses the platform's
  // term for its file manager.
  function reveal(): void {
    localProjects
      ?.revealInFinder(id)
      .catch((error: unknown) => showToast(t(revealErrorText(error, fileManager))));
  }
  return (
    <ProjectActionsMenu
      {...menu}
      name={name}
      isPinned={pinned}
      archive={useArchiveChats(id)}
      onOpenGithub={repo ? () => openExternal(githubUrl(repo)) : undefined}
      onReveal={canRevealProject(localProjects, project, isHere) ? reveal : undefined}
    />
  );
}
