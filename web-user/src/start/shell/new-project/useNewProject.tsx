import { Suspense, useEffect, useMemo, useState, type ReactNode } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { latePart, MissingSheet, NothingMissing } from '#app/late-parts/index.ts';
import { plusResumeAction, plusResumeIntent } from '#account/plus/activation/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { SheetBoundary } from '#app/SheetBoundary.tsx';
import type { ShellValue } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useLatest } from '#kit/ui/index.ts';
import { clearGithubReturn, isGithubReturnPending } from './githubReturn.ts';
import type { ProjectSheetProps } from './ProjectSheet.tsx';

const ProjectSheet = latePart(
  async () => (await import('./ProjectSheet.tsx')).ProjectSheet,
  MissingSheet,
);
const GithubReturnWatcher = latePart(
  async () => (await import('./GithubReturnWatcher.tsx')).GithubReturnWatcher,
  NothingMissing,
);

export interface NewProject extends Pick<ShellValue, 'openNewProject'> {
  /** Belongs beside the frame, which changes with the window's width: an upload goes on in it. */
  element: ReactNode;
}

/** The way to a new project, which any page can open. `onOpen` clears the way for it. */
export function useNewProject(onOpen: () => void): NewProject {
  const navigate = useNavigate();
  const { localProjects, caps } = useAppServices().platform;
  const canLocal = localProjects !== undefined && caps.canLocalFiles;
  const { gated, open: openPlan } = useWorkspace().plan;
  const [sheet, setSheet] = useState<ProjectSheetProps['sheet'] | null>(null);
  const latestOnOpen = useLatest(onOpen);

  const openNewProject = useMemo<ShellValue['openNewProject']>(
    () =>
      (kind = 'any', repos) => {
        latestOnOpen.current();
        // An open sheet stays: what it uploads would end with it.
        const show = (wanted: ProjectSheetProps['sheet']) => setSheet((open) => open ?? wanted);
        const openCloud = () =>
          show({
            kind: 'cloud',
            initialSource: kind === 'new' ? 'new' : repos && 'github',
            initialRepos: repos,
          });
        if (canLocal && (kind === 'local' || (gated && kind !== 'cloud'))) {
          show({ kind: 'local' });
        } else if (gated) {
          const intent = repos && { kind: 'github.import' as const, repos };
          openPlan({ resume: openCloud, action: 'project', intent });
        } else {
          openCloud();
        }
      },
    [canLocal, gated, openPlan, latestOnOpen],
  );
  useProjectToResume(openNewProject);

  function openAfterGithub(): void {
    clearGithubReturn();
    void navigate('/');
    setSheet({ kind: 'cloud', initialSource: 'github' });
  }
  return {
    openNewProject,
    element: (
      <Suspense>
        {sheet && (
          <SheetBoundary onClose={() => setSheet(null)}>
            <ProjectSheet sheet={sheet} onClose={() => setSheet(null)} />
          </SheetBoundary>
        )}
        {!sheet && isGithubReturnPending() && <GithubReturnWatcher onReady={openAfterGithub} />}
      </Suspense>
    ),
  };
}

/** Goes on with the project for which the user has paid for a plan. */
function useProjectToResume(openNewProject: ShellValue['openNewProject']): void {
  const navigate = useNavigate();
  const location = useLocation();
  const { state, pathname, search } = location;
  useEffect(() => {
    if (plusResumeAction(state) !== 'project') return;
    // A reload of the page must not begin it again.
    void navigate(pathname + search, { replace: true });
    openNewProject('cloud', plusResumeIntent(state, 'github.import')?.repos);
    // oxlint-disable-next-line react/exhaustive-deps -- once for each navigation
  }, [location]);
}
