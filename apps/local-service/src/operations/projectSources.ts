import { randomUUID } from 'node:crypto';
import path from 'node:path';
import type {
  ProjectSource,
  SourceRef,
  UnpushedChanges,
  UnpushedRepo,
} from '@qd/contracts/project.ts';
import type {
  AddedFolder,
  MachineError,
  MachineServiceFrame,
} from '@qd/contracts/machineSocket.ts';
import { git, gitOutput } from '../agent/git.ts';
import {
  owns,
  projectOf,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { readText, requireText } from '../params.ts';
import type { Remotes } from '../remotes.ts';
import type { Project } from '../state.ts';
import { githubRepoOf } from './connectors.ts';
import { projectReplicas } from './machines.ts';
import { projectUploads } from './projectUploads.ts';
import { requireServer } from './workspace.ts';

const MAX_LISTED = 100;

export interface ProjectSourcesOptions {
  remotes: Remotes;
  /** False: the machine isn't connected. */
  tellMachine: (machineId: string, frame: MachineServiceFrame) => boolean;
}

/** Where a project's files come from, and what hasn't gone back there. */
export const projectSourceHandlers = ({ remotes, tellMachine }: ProjectSourcesOptions) =>
  ({
    async 'project.AttachSource'(params, context): Promise<SourceRef> {
      const source = (params.source ?? {}) as Params;
      const isUpload = readText(source, 'kind') === 'upload';
      const target = projectOf(params, context);
      const attached = isUpload
        ? attachUpload(target, source, context)
        : await attachRepository(target, source, { context, remotes });
      // Something else may have changed while the files came.
      const project = projectOf(params, context);
      const others = sourcesOf(project).filter(({ source_id }) => source_id !== attached.source_id);
      const sources = [...others, attached];
      context.state.projects.set(project.project_id, { ...project, sources, ...reached(project) });
      return { source_id: attached.source_id! };
    },

    /** The files stay: work may be in them that is nowhere else. */
    'project.DetachSource'(params, context): void {
      const project = projectOf(params, context);
      const detached = sourceOf(project, params);
      const sources = sourcesOf(project).filter((source) => source !== detached);
      context.state.projects.set(project.project_id, { ...project, sources });
      if (detached.kind !== 'local_folder') return;
      const source_ids = localFolderIds(context);
      for (const { machine_id } of projectReplicas(context.state).get(project.project_id) ?? []) {
        tellMachine(machine_id, { type: 'folders', data: { source_ids } });
      }
    },

    async 'project.PullSource'(params, context): Promise<SourceRef> {
      const project = projectOf(params, context);
      requireServer(project.workspace_id, context);
      const source = sourceOf(project, params);
      if (source.kind !== 'github') throw new ServiceError('INVALID_ARGUMENT');
      const folder = path.join(project.localDir, source.path ?? '.');
      await remotes.connect(source.repo_full_name!, folder);
      if (await git(folder, 'status', '--porcelain')) throw conflict('dirty_worktree');

      await git(folder, 'fetch', '--quiet', 'origin');
      const [ahead, behind] = (
        await git(folder, 'rev-list', '--left-right', '--count', 'HEAD...origin/main')
      ).split('\t');
      if (ahead !== '0' && behind !== '0') throw conflict('not_fast_forward');
      await git(folder, 'merge', '--quiet', '--ff-only', 'origin/main');
      const now = projectOf(params, context);
      context.state.projects.set(now.project_id, { ...now, ...reached(now) });
      return { source_id: source.source_id! };
    },

    async 'project.GetUnpushedChanges'(params, context): Promise<UnpushedChanges> {
      const project = projectOf(params, context);
      if (project.run_location === 'local') throw conflict('project_not_on_cloud');
      requireServer(project.workspace_id, context);
      const clones = sourcesOf(project).filter(({ kind }) => kind === 'github');
      const main = clones.find((source) => !source.path);
      const places = [{ ...main, path: '.' }, ...clones.filter((source) => source !== main)];
      const repos = await Promise.all(
        places.map(async ({ source_id, path: place = '.' }) => ({
          repo_dir: place,
          source_id,
          ...(await unpushedIn(path.join(project.localDir, place))),
        })),
      );
      const has_changes = repos.some(
        ({ uncommitted, unpushed_commits }) => uncommitted.length + unpushed_commits.length > 0,
      );
      return { has_changes, repos };
    },
  }) satisfies OperationHandlers;

/** A source that could be reached ends the failure of one that couldn’t. */
function reached({ state }: Project): Partial<Project> {
  return state === 'failed' ? { state: 'ready' } : {};
}

function sourcesOf({ sources = [] }: Project): ProjectSource[] {
  return sources;
}

function sourceOf(project: Project, params: Params): ProjectSource {
  const id = requireText(params, 'source_id');
  const source = sourcesOf(project).find(({ source_id }) => source_id === id);
  if (!source) throw new ServiceError('NOT_FOUND');
  return source;
}

async function unpushedIn(folder: string): Promise<Omit<UnpushedRepo, 'repo_dir'>> {
  const status = ['status', '--porcelain', '-z', '--no-renames', '--untracked-files=all'];
  const files = (await gitOutput(folder, status)).split('\0').filter(Boolean);
  const log = ['log', '--format=%H %s', `--max-count=${MAX_LISTED + 1}`];
  const commits = (await git(folder, ...log, '--branches', 'HEAD', '--not', '--remotes'))
    .split('\n')
    .filter(Boolean);
  return {
    uncommitted: files
      .slice(0, MAX_LISTED)
      .map((line) => ({ status: line.slice(0, 2).trim(), path: line.slice(3) })),
    unpushed_commits: commits.slice(0, MAX_LISTED).map((line) => {
      const end = line.indexOf(' ');
      return { sha: line.slice(0, end), subject: line.slice(end + 1) };
    }),
    truncated: Math.max(files.length, commits.length) > MAX_LISTED,
  };
}

interface AttachOptions {
  context: CallContext;
  remotes: Remotes;
}

async function attachRepository(
  project: Project,
  source: Params,
  { context, remotes }: AttachOptions,
): Promise<ProjectSource> {
  const { full_name } = githubRepoOf(source, context);
  const known = sourcesOf(project).find((one) => one.repo_full_name === full_name);
  if (known) return known;
  const place = await remotes.cloneInside(full_name, project.localDir, context.state.now());
  return { ...githubSource(full_name), path: place };
}

/** A repository that a project was made from, in the project's own folder. */
export function githubSource(repo_full_name: string): ProjectSource {
  return { source_id: newSourceId(), kind: 'github', repo_full_name };
}

/** The folders of machines that the user's projects have. */
export function localFolderIds(owner: Owner): string[] {
  const own = [...owner.state.projects.values()].filter((it) => owns(owner, it.workspace_id));
  const folders = own.flatMap(sourcesOf).filter(({ kind }) => kind === 'local_folder');
  return folders.flatMap(({ source_id }) => source_id ?? []);
}

/** Another folder of the project, on one of the user's machines. Its files stay there. */
export function addLocalFolder(
  { request_id, project_id, name }: { request_id: string; project_id: string; name: string },
  owner: Owner,
): AddedFolder | { error: MachineError } {
  try {
    const project = projectOf({ project_id }, owner);
    // A machine that has missed the answer asks again.
    const source_id = `src_${request_id}`;
    const others = sourcesOf(project).filter((source) => source.source_id !== source_id);
    const source: ProjectSource = { source_id, kind: 'local_folder', local_display_name: name };
    owner.state.projects.set(project_id, { ...project, sources: [...others, source] });
    return { source_id, name };
  } catch (error) {
    if (!(error instanceof ServiceError)) throw error;
    return { error: { code: error.code.toLowerCase(), message: error.message } };
  }
}

const newSourceId = () => `src_${randomUUID()}`;

function attachUpload(project: Project, source: Params, { state }: CallContext): ProjectSource {
  const upload = projectUploads(state).get(requireText(source, 'upload_id'));
  if (upload?.project_id !== project.project_id) throw new ServiceError('NOT_FOUND');
  const { upload_id, dest_dir } = upload;
  const known = sourcesOf(project).find((one) => one.upload_id === upload_id);
  return known ?? { source_id: newSourceId(), kind: 'upload', upload_id, path: dest_dir };
}

function conflict(reason: string): ServiceError {
  return new ServiceError('CONFLICT', undefined, { reason });
}
