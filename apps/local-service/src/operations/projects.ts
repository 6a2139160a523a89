/*
 * Creates, lists, changes and deletes projects, each with a folder of its own below
 * projectsFolder. Creation checks the request, fills the folder and only then stores the record;
 * deletion works the other way round and takes the record away first. Records leave through
 * shownProject, which strips the folder's path and derives the early states of a cloud project
 * from its age. Updates and pins share one helper that stores a changed copy.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { GithubRepo } from '@qd/contracts/connector.ts';
import type {
  ListProjectsResponse,
  Project as ProjectRecord,
  ProjectSource,
} from '@qd/contracts/project.ts';
import type { Agent } from '../agent/agent.ts';
import { createProjectFiles } from '../agent/projectFiles.ts';
import { schedules } from '../agent/schedules.ts';
import { createRepository } from '../agent/seeds/repository.ts';
import type { Uploads } from '../http/uploads.ts';
import {
  owns,
  projectOf,
  ServiceError,
  type CallContext,
  type OperationHandler,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { invalid, readText, requireText } from '../params.ts';
import type { Previews } from '../preview/index.ts';
import { PROJECT_TEMPLATES } from '../projectTemplates.ts';
import type { Remotes } from '../remotes.ts';
import type { Project } from '../state.ts';
import { githubRepoOf } from './connectors.ts';
import { forgetEnvironment, withEnvironment } from './environments.ts';
import { projectReplicas } from './machines.ts';
import { forgetExports } from './projectExport.ts';
import { githubSource } from './projectSources.ts';
import { forgetUploads } from './projectUploads.ts';
import { secrets } from './secrets.ts';
import { hasPlan, ownWorkspace, requireServer } from './workspace.ts';

export interface ProjectHandlersOptions {
  agent: Agent;
  previews: Pick<Previews, 'endSites'>;
  /** The new projects' folders are made in it. */
  projectsFolder: string;
  remotes: Remotes;
  uploads: Uploads;
}

const LOCAL_FIELDS = [
  'local_origin',
  'local_device_id',
  'local_display_name',
  'local_path_hash',
  'local_source_url',
] as const;

const FIRST_COMMIT = 'Begin the project';
const MAX_NAME_LENGTH = 255;
const MAX_DESCRIPTION_LENGTH = 500;
const COMMIT_MODES = ['pr', 'push', 'custom'] as const;
const COMMIT_AUTHORS = ['agent', 'me'] as const;

export const projectHandlers = (options: ProjectHandlersOptions) =>
  ({
    'project.ListProjects'(params, context): ListProjectsResponse {
      const workspaceId = readText(params, 'workspace_id');
      // Without a workspace in the request, each project is compared with its own workspace, which
      // lets through all that the caller owns.
      const projects = [...context.state.projects.values()].filter(
        ({ workspace_id }) =>
          owns(context, workspace_id) && workspace_id === (workspaceId ?? workspace_id),
      );
      return { projects: projects.map((project) => shownProject(project, context)) };
    },

    'project.GetProject': (params, context) => shownProject(projectOf(params, context), context),

    async 'project.CreateProject'(params, context): Promise<ProjectRecord> {
      const { state } = context;
      const { workspace_id } = ownWorkspace(params, context);
      const name = readName(params);
      const isLocal = readText(params, 'run_location') === 'local';
      const templateId = readText(params, 'template') ?? 'empty';
      const template = PROJECT_TEMPLATES.find((known) => known.template === templateId);
      if (!template) throw invalid('template');
      // A project on the user's computer needs neither plan nor server. These checks and the
      // lookup of the repositories come before the folder is made, so a refusal leaves nothing on
      // disk.
      if (!isLocal && !hasPlan(context)) throw new ServiceError('PLAN_REQUIRED');
      if (!isLocal) requireServer(workspace_id, context);
      const repos = readSources(params).map((source) => githubRepoOf(source, context));

      const project_id = `p_${randomUUID()}`;
      const localDir = path.join(options.projectsFolder, project_id);
      const files = template.files(name);
      // Whether a template was chosen is read from the request and not from templateId, which
      // falls back to 'empty'. Naming 'empty' outright therefore counts as a choice.
      const sources = await fillProject(localDir, {
        remotes: options.remotes,
        repos,
        files,
        hasTemplate: params.template !== undefined,
        nowMs: state.now(),
      });
      // The clock is read again after the folder is filled. Cloning can take long, and the age
      // that decides the shown state must start when the project appears.
      const now = new Date(state.now()).toISOString();
      // Stored as ready from the start; shownProject lays the passing states over it.
      const project: Project = {
        project_id,
        workspace_id,
        name,
        localDir,
        sources,
        state: 'ready',
        created_at: now,
        updated_at: now,
        ...(!isLocal && { env_status: 'pending' }),
        run_location: isLocal ? 'local' : 'cloud',
        default_branch: 'main',
        ...(isLocal && readTexts(params, LOCAL_FIELDS)),
      };
      // Stored after the folder is complete, so a failed clone leaves no project behind.
      state.projects.set(project_id, project);
      return shownProject(project, context);
    },

    'project.UpdateProject'(params, context): ProjectRecord {
      // Fields the request doesn't name must be absent here, not undefined, because change spreads
      // this object over the stored record and would wipe them.
      const changes: Partial<ProjectRecord> = {
        ...(params.name !== undefined && { name: readName(params) }),
        ...readTexts(params, ['description', 'base_branch', 'ship_prompt']),
        ...readChoice(params, 'commit_mode', COMMIT_MODES),
        ...readChoice(params, 'commit_author', COMMIT_AUTHORS),
      };
      // Exactly 500 characters are still accepted, and so is an empty description.
      if ((changes.description ?? '').length > MAX_DESCRIPTION_LENGTH) throw invalid('description');
      return change(params, context, {
        ...changes,
        updated_at: new Date(context.state.now()).toISOString(),
      });
    },

    /** Its chats stay, in the archive. */
    async 'project.DeleteProject'(params, context): Promise<void> {
      const { state } = context;
      const { project_id, localDir } = projectOf(params, context);
      // Gone before the first await, so calls that arrive during the clean-up no longer find the
      // project. Its folder and id were read just above for the steps that follow.
      state.projects.delete(project_id);
      projectReplicas(state).delete(project_id);
      forgetEnvironment(project_id, context);
      // Only secrets scoped to this project go; those with another scope stay.
      for (const { secret_id, scope_id } of secrets(state).values()) {
        if (scope_id === project_id) secrets(state).delete(secret_id);
      }
      for (const task of schedules(state).values()) {
        if (task.project_id === project_id) schedules(state).delete(task.task_id);
      }
      for (const log of state.sessions.values()) {
        const { session } = log;
        // A deleted chat is passed over, since the update below would bring it back as an archived
        // one.
        if (session.project_id !== project_id || session.state === 'deleted') continue;
        // The turn stops before its chat is archived and long before the folder goes, so that no
        // agent goes on working in it.
        options.agent.stopTurn(log);
        log.update({ state: 'archived' });
      }
      // The sites end before the folder is removed, because they may still be using it.
      await options.previews.endSites(project_id);
      await forgetUploads(state, project_id, options.uploads);
      await forgetExports(state, project_id, options.uploads);
      // Force accepts a folder that is already gone. The retries help where a process that is just
      // ending still holds a file for a moment.
      await rm(localDir, { recursive: true, force: true, maxRetries: 3 });
    },

    'project.Pin': pin(true),
    'project.Unpin': pin(false),
  }) satisfies OperationHandlers;

interface Filling {
  remotes: Remotes;
  repos: readonly GithubRepo[];
  files: Record<string, string>;
  /** The user chose one, so that its files also go into the repository. */
  hasTemplate: boolean;
  nowMs: number;
}

/** One repository becomes the project's own folder; several lie in it side by side. */
async function fillProject(
  folder: string,
  { remotes, repos, files, hasTemplate, nowMs }: Filling,
): Promise<ProjectSource[]> {
  const [first, ...others] = repos;
  try {
    if (first && others.length === 0) {
      // The clone becomes the folder itself, so this case makes no repository of its own.
      await remotes.clone(first.full_name, folder, nowMs);
      // Files that the repository already has win: a README.md in it stays, and the template adds
      // just the names that are missing.
      const missing = Object.entries(files).filter(
        ([name]) => !existsSync(path.join(folder, name)),
      );
      if (hasTemplate) {
        await createProjectFiles(folder).replace(Object.fromEntries(missing), FIRST_COMMIT);
      }
      return [githubSource(first.full_name)];
    }
    // With several repositories, or with none, the folder is a repository of its own whose first
    // commit holds the template's files. With none, the loop below does nothing and the sources
    // stay empty.
    await createRepository(folder, [{ message: FIRST_COMMIT, files }], nowMs);
    const sources: ProjectSource[] = [];
    for (const { full_name } of repos) {
      // The returned place is kept as the source's path, since several clones share the folder.
      const place = await remotes.cloneInside(full_name, folder, nowMs);
      sources.push({ ...githubSource(full_name), path: place });
    }
    return sources;
  } catch (error) {
    // Whatever was cloned so far goes too, so that a failed creation leaves no half-filled folder.
    // The caller still gets the error.
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}

function readSources({ sources = [] }: Params): Params[] {
  if (Array.isArray(sources)) return sources;
  throw invalid('sources');
}

/**
 * Unlike an update, pinning leaves updated_at as it was.
 */
function pin(pinned: boolean): OperationHandler<ProjectRecord> {
  return (params, context) => change(params, context, { pinned });
}

/**
 * Stores a new object and leaves the old one alone, so code that still holds the earlier record
 * doesn't see the change. Fields are laid over the stored ones without a check, which is up to the
 * caller.
 */
function change(
  params: Params,
  context: CallContext,
  fields: Partial<ProjectRecord>,
): ProjectRecord {
  const project = { ...projectOf(params, context), ...fields };
  context.state.projects.set(project.project_id, project);
  return shownProject(project, context);
}

/** Where a project lies on this machine is nobody's business. */
function shownProject(stored: Project, context: CallContext): ProjectRecord {
  const { localDir: _localDir, ...project } = withEnvironment(stored, context);
  const ageMs = context.state.now() - Date.parse(project.created_at ?? '');
  // Only a cloud project stored as ready passes through the early states; any other stored state
  // is shown as it is.
  const isPrepared = project.run_location === 'local' || project.state !== 'ready';
  return { ...project, ...(!isPrepared && preparationAt(ageMs)) };
}

/** A cloud server takes some seconds for a new project. */
function preparationAt(ageMs: number): Partial<ProjectRecord> {
  // At 2,000 ms a project is initializing; from 4,000 ms on nothing is laid over it and the stored
  // state shows.
  if (ageMs < 1_500) return { state: 'creating' };
  if (ageMs < 4_000) return { state: 'initializing' };
  return {};
}

/**
 * The limit applies after trimming, so spaces around a name of 255 characters do no harm.
 */
function readName(params: Params): string {
  const name = requireText(params, 'name').trim();
  if (name === '' || name.length > MAX_NAME_LENGTH) throw invalid('name');
  return name;
}

function readTexts<Name extends string>(
  params: Params,
  names: readonly Name[],
): Partial<Record<Name, string>> {
  // An empty string counts as given, which is how a user clears a text. Only absent names are left
  // out.
  const given = names.filter((name) => readText(params, name) !== undefined);
  return Object.fromEntries(given.map((name) => [name, params[name]])) as Partial<
    Record<Name, string>
  >;
}

function readChoice<Name extends string, Value extends string>(
  params: Params,
  name: Name,
  values: readonly Value[],
): Partial<Record<Name, Value>> {
  // An absent choice changes nothing, while an unknown one is refused instead of being ignored.
  const text = readText(params, name);
  if (text === undefined) return {};
  const value = values.find((known) => known === text);
  if (!value) throw invalid(name);
  return { [name]: value } as Record<Name, Value>;
}
