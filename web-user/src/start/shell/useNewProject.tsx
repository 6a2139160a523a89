import { useMemo, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { ShellValue } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';

/** The sheet that makes a project, and what it begins with. */
type OpenSheet =
  | { kind: 'local' }
  | { kind: 'cloud'; initialSource?: 'new' | 'github'; initialRepos?: readonly string[] };

export interface NewProject extends Pick<ShellValue, 'openNewProject'> {
  /** Belongs beside the frame, which changes with the window's width: an upload goes on in it. */
  element: ReactNode;
}

/** The way to a new project, which any page can open. */
export function useNewProject(): NewProject {
  const { localProjects, caps } = useAppServices().platform;
  const canLocal = localProjects !== undefined && caps.canLocalFiles;
  const { gated, open: openPlan } = useWorkspace().plan;
  const [, setSheet] = useState<OpenSheet | null>(null);

  const openNewProject = useMemo<ShellValue['openNewProject']>(
    () =>
      (kind = 'any', repos) => {
        const openCloud = () =>
          setSheet({
            kind: 'cloud',
            initialSource: kind === 'new' ? 'new' : repos && 'github',
            initialRepos: repos,
          });
        if (kind === 'local') setSheet({ kind: 'local' });
        else if (!gated) openCloud();
        else if (kind !== 'cloud' && canLocal) setSheet({ kind: 'local' });
        else {
          const intent = repos && { kind: 'github.import' as const, repos };
          openPlan({ resume: openCloud, action: 'project', intent });
        }
      },
    [canLocal, gated, openPlan],
  );
  return { openNewProject, element: null };
}
