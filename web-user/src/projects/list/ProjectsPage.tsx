import type { Project } from '@qd/contracts/project.ts';
import { useRef } from 'react';
import { useNavigate } from 'react-router';
import { projectElsewhere, useSidebarSync } from '#app/session-lists/index.ts';
import { PageHeader, useShellActions, useShellSessions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { useDeleteProject } from '../delete/index.ts';
import { ProjectMenu } from './ProjectMenu.tsx';
import { ProjectsListView } from './ProjectsListView.tsx';
import { usePinProject } from './usePinProject.ts';

/** The page of all projects. */
export function ProjectsPage() {
  const { projects, openNewProject } = useShellActions();
  const sessions = useShellSessions();
  const { data } = useSidebarSync();
  const here = useStore(data, (state) => state.here);
  // It shows a new pin before the service has taken it.
  const listed = useStore(data, (state) => state.projects);
  const pinProject = usePinProject();
  const navigate = useNavigate();

  const neighbour = useRef<HTMLElement | null>(null);
  const deletion = useDeleteProject(() => focusSoon(neighbour.current));
  function askDelete(project: Project): void {
    neighbour.current = linkBeside(project.project_id);
    deletion.open(project);
  }

  return (
    <>
      <ProjectsListView
        Head={PageHeader}
        projects={projects.data}
        error={projects.error}
        onRetry={() => void projects.reload()}
        sessions={sessions}
        onNewProject={() => openNewProject()}
        menuFor={({ project, ...menu }) => {
          const { project_id: id } = project;
          const { pinned = false } = listed.find(({ project_id }) => project_id === id) ?? project;
          return (
            <ProjectMenu
              // What one project's menu knows must not be done to another's chats.
              key={id}
              {...menu}
              project={{ ...project, pinned }}
              isHere={projectElsewhere(project, here) === null}
              onPin={() => void pinProject(id, !pinned)}
              onEdit={() => void navigate(`/projects/${encodeURIComponent(id)}/settings`)}
              onDelete={() => askDelete(project)}
            />
          );
        }}
      />
      {deletion.element}
    </>
  );
}

/** The row that the focus goes to when this one is gone. */
function linkBeside(projectId: string): HTMLElement | null {
  const row = document.querySelector(`.pj-row[data-project="${CSS.escape(projectId)}"]`);
  const beside = row?.nextElementSibling ?? row?.previousElementSibling;
  return beside?.querySelector('a') ?? null;
}

/** After the dialog, which gives the focus back to a button that is gone. */
function focusSoon(element: HTMLElement | null): void {
  setTimeout(() => (element ?? document.querySelector<HTMLElement>('.pj-new'))?.focus());
}
