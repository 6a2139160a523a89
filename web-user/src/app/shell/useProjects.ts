import type { Project } from '@qd/contracts/project.ts';
import type { Store } from '@qd/core/stores/store.ts';
import { useMemo } from 'react';
import type { AsyncData } from '../useAsyncData.ts';
import { useStore } from '../useStore.ts';
import { useInterval } from '#kit/ui/index.ts';

const POLL_MS = 3000;

/** The workspace's projects. They are the sidebar's, so that every page knows the same ones. */
export type ShellProjects = Omit<AsyncData<readonly Project[]>, 'setData'>;

interface KnownProjects {
  readonly projects: readonly Project[];
  readonly hasProjects: boolean;
  readonly projectsError: unknown;
}

export interface ProjectsPort {
  data: Pick<Store<KnownProjects>, 'getState' | 'subscribe'>;
  reloadProjects: () => Promise<void>;
}

/** Follows them closely while one of them is being prepared. */
export function useProjects({ data: known, reloadProjects: reload }: ProjectsPort): ShellProjects {
  const data = useStore(known, ({ hasProjects, projects }) => (hasProjects ? projects : undefined));
  const error = useStore(known, ({ projectsError }) => projectsError);

  useInterval(reload, POLL_MS, data?.some(isProjectBeingPrepared) ?? false);

  return useMemo(
    () => ({ data, error, loading: data === undefined && error === undefined, reload }),
    [data, error, reload],
  );
}

/** Its state will change by itself soon. */
export function isProjectBeingPrepared({ state, run_location, env_status }: Project): boolean {
  return (
    state === 'creating' ||
    state === 'initializing' ||
    (run_location !== 'local' && env_status === 'running')
  );
}
