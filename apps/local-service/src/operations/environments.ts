import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type {
  EnvDefinition,
  ListEnvDefinitionsResponse,
  RunSetupResponse,
  SetupLog,
  SetupUsage,
} from '@qd/contracts/envDefinition.ts';
import { checkScript } from '../environment/checkScript.ts';
import { draftEnvironment, type Draft } from '../environment/draft.ts';
import { runOf, setupLog, setupRuns, withSetup } from '../environment/setupRuns.ts';
import {
  projectOf,
  ServiceError,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { readText } from '../params.ts';
import { defineTable, type Project } from '../state.ts';
import { secretsIn } from './secrets.ts';
import { requireServer } from './workspace.ts';

/** The current one of each project comes last. */
export const envDefinitions = defineTable<EnvDefinition>('env-definitions');
/** What the agent has used that drafted a project's definition. */
const draftUsages = defineTable<SetupUsage>('env-draft-usages');

const DRAFT_MS = 2_500;
const RUN_MS = 6_000;
const CHARACTERS_PER_TOKEN = 4;
/** What every agent reads first. */
const INSTRUCTION_TOKENS = 12_000;
const USD_PER_TOKEN = { input: 5 / 1e6, output: 25 / 1e6 };

/**
 * How projects are set up on the cloud server: drafted from their files, run, published.
 *
 *   pending ─ RunSetup ─→ running ─→ ready ─ Publish ─→ published
 *                 └ failed ←┘
 */
export const environmentHandlers = ({ pace = 1 }: { pace?: number }) =>
  ({
    'project.ListEnvDefinitions': (params, context): ListEnvDefinitionsResponse => ({
      definitions: definitionsOf(projectOf(params, context), context),
    }),

    async 'project.RecommendEnvDefinition'(params, context): Promise<EnvDefinition> {
      const project = projectOf(params, context);
      requireServer(project.workspace_id, context);
      const { usedNames, readLength, ...draft } = await draftEnvironment(project.localDir);
      await sleep(DRAFT_MS * pace, undefined, { ref: false });

      const { project_id } = project;
      const definition = { env_definition_id: newDefinitionId(), project_id, ...draft };
      envDefinitions(context.state).set(definition.env_definition_id, definition);
      draftUsages(context.state).set(project_id, usageOf(readLength, draft));
      const names = new Set([...draft.required_env.map(({ name }) => name), ...usedNames]);
      change(project, { missing_env: [...names] }, context);
      return definition;
    },

    async 'project.RunSetup'(params, context): Promise<RunSetupResponse> {
      const { state } = context;
      const project = withSetup(projectOf(params, context), state);
      requireServer(project.workspace_id, context);
      if (project.env_status === 'running') throw new ServiceError('CONFLICT');
      const definition = definitionFor(params, project, context);
      makeCurrent(definition, context);

      const error =
        (await checkScript(definition.setup ?? '')) ?? (await checkScript(definition.start ?? ''));
      const execution_id = `exe_${randomUUID()}`;
      const started_at = new Date(state.now()).toISOString();
      const ends_at = new Date(state.now() + RUN_MS * pace).toISOString();
      const usage = draftUsages(state).get(project.project_id);
      setupRuns(state).set(execution_id, { execution_id, started_at, ends_at, error, usage });
      change(
        project,
        {
          state: 'ready',
          env_status: 'running',
          env_error: undefined,
          env_publish_pending: undefined,
          setup_execution_id: execution_id,
        },
        context,
      );
      return { started_at, env_definition_id: definition.env_definition_id };
    },

    'project.PublishEnvDefinition'(params, context): EnvDefinition {
      const project = withSetup(projectOf(params, context), context.state);
      const isSetUp = project.env_status === 'ready' || project.env_status === 'published';
      if (!isSetUp) throw new ServiceError('CONFLICT');
      const definition = definitionFor(params, project, context);
      makeCurrent(definition, context);
      change(project, { env_status: 'published', env_publish_pending: undefined }, context);
      return definition;
    },

    'project.GetSetupLog'(params, context): SetupLog {
      const run = runOf(projectOf(params, context), context.state);
      if (!run) throw new ServiceError('NOT_FOUND');
      return setupLog(run, context.state);
    },
  }) satisfies OperationHandlers;

function definitionsOf({ project_id }: Project, { state }: Owner): EnvDefinition[] {
  const all = [...envDefinitions(state).values()].toReversed();
  return all.filter((definition) => definition.project_id === project_id);
}

/** The definition that is named, a new one for new texts, else the current one. */
function definitionFor(params: Params, project: Project, context: Owner): EnvDefinition {
  const known = definitionsOf(project, context);
  const setup = readText(params, 'setup');
  const start = readText(params, 'start');
  if (setup !== undefined || start !== undefined) {
    const { project_id } = project;
    return { ...known[0], project_id, setup, start, env_definition_id: newDefinitionId() };
  }
  const id = readText(params, 'env_definition_id') ?? known[0]?.env_definition_id;
  const found = known.find(({ env_definition_id }) => env_definition_id === id);
  if (!found) throw new ServiceError('NOT_FOUND');
  return found;
}

function makeCurrent(definition: EnvDefinition, { state }: Owner): void {
  envDefinitions(state).delete(definition.env_definition_id);
  envDefinitions(state).set(definition.env_definition_id, definition);
}

/** The project as it stands: its setup may have ended, and missing variables may have got a value. */
export function withEnvironment(project: Project, context: Owner): Project {
  const { missing_env, ...settled } = withSetup(project, context.state);
  if (!missing_env) return settled;
  const saved = [
    ...secretsIn({ scope: 'project', scope_id: project.project_id }, context),
    ...secretsIn({ scope: 'workspace', scope_id: project.workspace_id }, context),
  ].map(({ name }) => name);
  return { ...settled, missing_env: missing_env.filter((name) => !saved.includes(name)) };
}

/** Removes what is known of the environment of a project that goes away. */
export function forgetEnvironment(projectId: string, { state }: Owner): void {
  for (const { env_definition_id, project_id } of envDefinitions(state).values()) {
    if (project_id === projectId) envDefinitions(state).delete(env_definition_id);
  }
  draftUsages(state).delete(projectId);
}

function change({ project_id }: Project, fields: Partial<Project>, { state }: Owner): void {
  // Others may have changed the project while its files were read.
  const project = state.projects.get(project_id);
  if (project) state.projects.set(project_id, { ...project, ...fields });
}

function usageOf(readLength: number, draft: Partial<Draft>): SetupUsage {
  const input_tokens = Math.ceil(readLength / CHARACTERS_PER_TOKEN);
  const output_tokens = Math.ceil(JSON.stringify(draft).length / CHARACTERS_PER_TOKEN);
  return {
    model: 'claude-opus-5-5',
    reasoning_effort: 'high',
    input_tokens,
    output_tokens,
    cache_tokens: INSTRUCTION_TOKENS,
    context_tokens: INSTRUCTION_TOKENS + input_tokens + output_tokens,
    estimated_cost_usd:
      (INSTRUCTION_TOKENS + input_tokens) * USD_PER_TOKEN.input +
      output_tokens * USD_PER_TOKEN.output,
  };
}

function newDefinitionId(): string {
  return `env_${randomUUID()}`;
}
