import type { SetupLog, SetupUsage } from '@qd/contracts/envDefinition.ts';
import { defineTable, type Project, type ServiceState } from '../state.ts';

/** One run of a project's setup. Its end is known from the start, and reported when it has come. */
export interface SetupRun {
  execution_id: string;
  started_at: string;
  ends_at: string;
  /** Why it fails. */
  error?: string;
  usage?: SetupUsage;
}

export const setupRuns = defineTable<SetupRun>('setup-runs');

/** The project's environment as it stands now: a setup may have ended meanwhile. */
export function withSetup(project: Project, state: ServiceState): Project {
  const run = runOf(project, state);
  if (project.env_status !== 'running' || !run || !hasEnded(run, state)) return project;
  return run.error === undefined
    ? { ...project, env_status: 'ready' }
    : { ...project, env_status: 'failed', env_error: run.error };
}

export function runOf(project: Project, state: ServiceState): SetupRun | undefined {
  return setupRuns(state).get(project.setup_execution_id ?? '');
}

export function setupLog(run: SetupRun, state: ServiceState): SetupLog {
  const { execution_id, started_at, ends_at, usage } = run;
  return {
    execution_id,
    cursor: ends_at,
    started_at,
    usage,
    ...(hasEnded(run, state) && { finished_at: ends_at }),
  };
}

function hasEnded({ ends_at }: SetupRun, { now }: ServiceState): boolean {
  return Date.parse(ends_at) <= now();
}
