import type { Project } from '@qd/contracts/project.ts';
import type { SecretScope } from '#app/secrets/index.ts';
import type { EnvReviewForm, EnvRow } from './review/envRows.ts';

// What counts for the setup of a project's cloud environment, whatever draws it.

export type EnvWizardState = 'draft' | 'running' | 'failed' | 'ready' | 'published';

const KNOWN_STATES = ['running', 'failed', 'ready'] as const;
const ENV_NAME_PATTERN = /^[A-Za-z_][A-Za-z0-9_]*$/;

/** A definition that is still on its way to the server counts as ready. */
export function envWizardState({
  env_status,
  env_publish_pending,
}: Pick<Project, 'env_status' | 'env_publish_pending'>): EnvWizardState {
  if (env_status === 'published') return env_publish_pending ? 'ready' : 'published';
  return KNOWN_STATES.find((state) => state === env_status) ?? 'draft';
}

export function missingValueRows(rows: readonly EnvRow[]): EnvRow[] {
  return rows.filter(({ key, value, saved }) => key.trim() && !saved && !value.trim());
}

export function invalidNameRows(rows: readonly EnvRow[]): EnvRow[] {
  return rows.filter(({ key }) => key.trim() && !ENV_NAME_PATTERN.test(key.trim()));
}

/** Steps count from 0: setup and start, secrets, variables. */
export function envStepComplete(
  { secrets, vars }: Pick<EnvReviewForm, 'secrets' | 'vars'>,
  step: number,
): boolean {
  const rows = [[], secrets, vars][step] ?? [];
  return missingValueRows(rows).length === 0 && invalidNameRows(rows).length === 0;
}

export function hasMissingEnv({ missing_env = [] }: Pick<Project, 'missing_env'>): boolean {
  return missing_env.length > 0;
}

/** Where the value of a new row is kept. */
export function secretScope(
  { scope }: Pick<EnvRow, 'scope'>,
  { project_id, workspace_id }: Pick<Project, 'project_id' | 'workspace_id'>,
): SecretScope {
  return scope === 'workspace' && workspace_id
    ? { scope, scope_id: workspace_id }
    : { scope: 'project', scope_id: project_id };
}

/** The line that says most of a script: the last one that does something. */
export function summarizeSetupScript(script = ''): { head: string; lines: number } {
  const lines = script
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const head = lines.findLast((line) => !/^(#|set\s+-)/.test(line)) ?? lines[0] ?? '';
  return { head, lines: lines.length };
}
