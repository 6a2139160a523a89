import type { Project } from '@qd/contracts/project.ts';
import { useCallback, useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';

export interface ProjectDetails {
  /** Until the first answer nothing is known. A later one replaces it. */
  project?: Project;
  /** Why the latest answer is missing. */
  error?: unknown;
}

/** All there is to know of a project, asked for whenever `load` is called. */
export function useProjectDetails(projectId: string): [ProjectDetails, load: () => void] {
  const { api } = useAppServices();
  const [details, setDetails] = useState<ProjectDetails>({});
  const isLoading = useRef(false);

  const load = useCallback(() => {
    if (isLoading.current) return;
    isLoading.current = true;
    setDetails(({ project }) => ({ project }));
    api
      .call('project.GetProject', { project_id: projectId })
      .then(
        (project) => setDetails({ project }),
        (error: unknown) => setDetails(({ project }) => ({ project, error })),
      )
      .finally(() => {
        isLoading.current = false;
      });
  }, [api, projectId]);

  return [details, load];
}
