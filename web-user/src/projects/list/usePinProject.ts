import { uiErrorText } from '#app/services/errorText.ts';
import { sidebarTexts, useSidebarSync } from '#app/session-lists/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';

/** Pins a project, or takes the pin off. Never rejects: a toast tells. */
export function usePinProject(): (projectId: string, isPinned: boolean) => Promise<void> {
  const t = useT();
  const toast = useToast();
  const { pinProject } = useSidebarSync();
  const { projects } = useShellActions();

  return async (projectId, isPinned) => {
    try {
      await pinProject(projectId, isPinned);
      toast(t(isPinned ? sidebarTexts.projectPinned : sidebarTexts.unpinned1));
    } catch (error) {
      toast(t(sidebarTexts.failed, { error: uiErrorText(error) }), { error: true });
    }
    await projects.reload();
  };
}
