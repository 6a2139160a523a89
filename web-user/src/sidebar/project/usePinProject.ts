/*
 * Gives a function that switches a project's pin, reports the outcome in a toast and then reloads
 * the projects.
 */
import type { Project } from '@qd/contracts/project.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { sidebarTexts, useSidebarSync } from '#app/session-lists/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';

/** Pins a project, or takes the pin off. */
export function usePinProject({ project_id, pinned = false }: Project): () => void {
  const t = useT();
  const toast = useToast();
  const { pinProject } = useSidebarSync();
  const { projects } = useShellActions();

  // The direction is fixed by `pinned` at render time. The reload follows failure as well as
  // success, so the list shows what is really stored.
  return () => {
    pinProject(project_id, !pinned)
      .then(
        () => toast(t(pinned ? sidebarTexts.unpinned1 : sidebarTexts.projectPinned)),
        (error: unknown) =>
          toast(t(sidebarTexts.failed, { error: uiErrorText(error) }), { error: true }),
      )
      .finally(() => void projects.reload());
  };
}
