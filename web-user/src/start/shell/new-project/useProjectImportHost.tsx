import { useMemo } from 'react';
import { useNavigate } from 'react-router';
import { PlanGuideCard, planGuideForError } from '#account/plan-guide/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { startLocalCopy } from '#computer/folder-sync/index.ts';
import { useToast } from '#kit/ui/index.ts';
import type { ProjectImportHost } from '#projects/create/index.ts';
import { markGithubReturn } from './githubReturn.ts';

const GITHUB_SETTINGS = '/settings/github';

/** The shell, as far as the sheets for new projects know it. */
export function useProjectImportHost(): ProjectImportHost {
  const { workspace, requireVm, plan } = useWorkspace();
  const { workspace_id: workspaceId } = workspace;
  const { attach } = plan;
  const { projects, hasPage } = useShellActions();
  const { reload } = projects;
  const navigate = useNavigate();
  const { sync } = usePlatform();
  const { canSync } = useCaps();
  const pushToast = useToast();
  return useMemo(
    () => ({
      workspaceId,
      requireVm,
      onPlanRequired: (intent) => attach({ action: 'project', intent }),
      guidanceOf(error) {
        const guide = planGuideForError(error);
        return guide && <PlanGuideCard guide={guide} />;
      },
      reloadProjects: reload,
      async openProject(projectId) {
        await navigate(`/new/${encodeURIComponent(projectId)}`);
      },
      onConnectGithub: hasPage(GITHUB_SETTINGS)
        ? () => {
            markGithubReturn();
            void navigate(GITHUB_SETTINGS);
          }
        : undefined,
      toast: pushToast,
      syncLocalCopy:
        sync && canSync && RELEASE_FEATURES.d3Sync
          ? (projectId) => startLocalCopy(sync, projectId, pushToast)
          : undefined,
    }),
    [workspaceId, requireVm, attach, reload, navigate, hasPage, pushToast, sync, canSync],
  );
}
