/*
 * Keeps the project that the user is being asked about and draws the delete dialog for it. `open`
 * stores the project, which makes `element` appear. The dialog then reports back in steps: the
 * removal takes the project out of the sidebar, and the finished deletion reloads the lists,
 * closes the dialog, leaves the project's pages and tells the caller.
 */
import type { Project } from '@qd/contracts/project.ts';
import { Suspense, useState, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { useLocation, useNavigate } from 'react-router';
import { latePart, MissingSheet } from '#app/late-parts/index.ts';
import { useSidebarSync } from '#app/session-lists/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useLatest } from '#kit/ui/index.ts';

const DeleteProjectDialog = latePart(
  async () => (await import('./DeleteProjectDialog.tsx')).DeleteProjectDialog,
  MissingSheet,
);

type Asked = Pick<Project, 'project_id' | 'name'>;

/**
 * Lets the user delete a project, takes it out of all lists and leaves its pages. Draw `element`
 * anywhere; `open` shows the question.
 */
export function useDeleteProject(onDeleted?: (projectId: string) => void): {
  open: (project: Asked) => void;
  element: ReactNode;
} {
  const [asked, setAsked] = useState<Asked>();
  const sync = useSidebarSync();
  const { projects } = useShellActions();
  const navigate = useNavigate();
  // Read after the reloads in `leave`, by which time the user may have gone elsewhere. A plain
  // value would still be the path from when `leave` was created.
  const path = useLatest(useLocation().pathname);

  async function leave(projectId: string): Promise<void> {
    await Promise.all([projects.reload(), sync.reload()]);
    // Nothing behind the question takes the focus until it is gone.
    flushSync(() => setAsked(undefined));
    const ownPath = `/projects/${projectId}`;
    // The slash matters: without it, deleting p1 would also match /projects/p10.
    if (path.current === ownPath || path.current.startsWith(`${ownPath}/`)) {
      // Replaces the history entry, so that Back doesn't lead to the deleted project's page.
      await navigate('/projects', { replace: true });
    }
    onDeleted?.(projectId);
  }

  return {
    open: setAsked,
    element: asked && (
      <Suspense>
        <DeleteProjectDialog
          projectId={asked.project_id}
          name={asked.name ?? asked.project_id}
          onClose={() => setAsked(undefined)}
          onRemoved={() => sync.removeProject(asked.project_id)}
          onDeleted={() => leave(asked.project_id)}
        />
      </Suspense>
    ),
  };
}
