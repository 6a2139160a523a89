import type { Project } from '@qd/contracts/project.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePlatformTerms } from '#app/platformHooks.ts';
import { githubReposOf } from '#app/session-lists/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { githubUrl } from './githubUrl.ts';
import { ProjectActionsMenu, type ProjectActionsMenuProps } from './ProjectActionsMenu.tsx';
import { canRevealProject, revealErrorText } from './revealProject.ts';
import { useArchiveChats } from './useArchiveChats.ts';

export interface ProjectMenuProps extends Pick<
  ProjectActionsMenuProps,
  'anchor' | 'at' | 'moves' | 'onClose' | 'onDelete' | 'onEdit' | 'onPin'
> {
  project: Project;
  /** This computer can use the project. */
  isHere: boolean;
}

/** The menu of a project, the same wherever the project is listed. */
export function ProjectMenu({ project, isHere, ...menu }: ProjectMenuProps) {
  const { project_id: id, name = id, pinned = false } = project;
  const { openExternal } = useAppServices().platform;
  const [repo] = githubReposOf(project);

  return (
    <ProjectActionsMenu
      {...menu}
      name={name}
      isPinned={pinned}
      archive={useArchiveChats(id)}
      onOpenGithub={repo ? () => openExternal(githubUrl(repo)) : undefined}
      onReveal={useRevealProject(project, isHere)}
    />
  );
}

/** Shows the project's folder in the file manager; undefined where that can't be. */
export function useRevealProject(
  project: Pick<Project, 'project_id' | 'run_location'>,
  isHere: boolean,
): (() => void) | undefined {
  const t = useT();
  const toast = useToast();
  const { fileManager } = usePlatformTerms();
  const { localProjects } = useAppServices().platform;
  if (!localProjects || !canRevealProject(localProjects, project, isHere)) return undefined;

  return () => {
    localProjects
      .revealInFinder(project.project_id)
      .catch((error: unknown) => toast(t(revealErrorText(error, fileManager)), { error: true }));
  };
}
