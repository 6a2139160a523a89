import path from 'node:path';
import type { CommitDetail, ListCommitsResponse, ProjectCommit } from '@qd/contracts/commit.ts';
import type { SessionDiffResponse } from '@qd/contracts/diff.ts';
import type { ListFilesResponse, ProjectFileContent } from '@qd/contracts/projectFiles.ts';
import { createProjectFiles, OutsideProjectError } from '../agent/projectFiles.ts';
import {
  listCommits,
  changesOfCommits,
  filesOfCommit,
  type HistoryCommit,
} from '../agent/projectHistory.ts';
import { commitsOf, harnessOf } from '../agent/sessionCommits.ts';
import {
  projectOf,
  ServiceError,
  sessionOf,
  type CallContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import { readInteger, readText, requireText } from '../params.ts';

const MAX_ENTRIES = 1_000;
const MAX_CONTENT_BYTES = 1024 * 1024;
const MAX_COMMITS = 100;
const MAX_COMMIT_FILES = 100;

export const fileHandlers = {
  async 'project.SessionDiff'(params, context): Promise<SessionDiffResponse> {
    const log = sessionOf(params, context);
    const range = readText(params, 'range') === 'last_turn' ? 'last_turn' : 'all';
    const { project_id = '', tool_exec_site } = log.session;
    if (!context.state.projects.has(project_id)) return { files: [] };
    if (tool_exec_site === 'local_device') throw notOnCloud();

    const folder = folderOf({ project_id }, context);
    const files = await changesOfCommits(folder, commitsOf(context.state, log, range));
    return {
      files: files.map((file) => (isSensitive(file.path) ? { ...file, patch: '' } : file)),
    };
  },

  async 'project.ListFiles'(params, context): Promise<ListFilesResponse> {
    const files = createProjectFiles(folderOf(params, context));
    const entries = await found(files.entries(readPath(params)));
    return { entries: entries.slice(0, MAX_ENTRIES), truncated: entries.length > MAX_ENTRIES };
  },

  async 'project.ReadFile'(params, context): Promise<ProjectFileContent> {
    const file = readPath(params);
    const files = createProjectFiles(folderOf(params, context));
    if (isSensitive(file)) throw new ServiceError('NOT_FOUND');
    const { bytes, size } = await found(files.readStart(file, MAX_CONTENT_BYTES));
    return {
      content_base64: bytes.toString('base64'),
      mime: contentType(file, bytes),
      size,
      truncated: size > bytes.length,
    };
  },

  async 'project.ListCommits'(params, context): Promise<ListCommitsResponse> {
    const folder = folderOf(params, context);
    const limit = Math.min(Math.max(readInteger(params, 'limit') ?? 30, 1), MAX_COMMITS);
    const page = await listCommits(folder, {
      limit,
      cursor: readText(params, 'cursor') || undefined,
      path: readPath(params),
    });
    if (!page) throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'cursor' });
    return {
      commits: page.commits.map((commit) => shownCommit(commit, context)),
      page: { next_cursor: page.next },
    };
  },

  async 'project.GetCommit'(params, context): Promise<CommitDetail> {
    const files = await filesOfCommit(folderOf(params, context), requireText(params, 'sha'));
    if (!files) throw new ServiceError('NOT_FOUND');
    return {
      files: files.slice(0, MAX_COMMIT_FILES),
      more_files: Math.max(0, files.length - MAX_COMMIT_FILES) || undefined,
    };
  },
} satisfies OperationHandlers;

/** Where a project's files lie. Those of a folder on a computer never come here. */
function folderOf(params: Params, context: CallContext): string {
  const { run_location, localDir } = projectOf(params, context);
  if (run_location !== 'local') return localDir;
  throw notOnCloud();
}

const notOnCloud = () =>
  new ServiceError('CONFLICT', undefined, { reason: 'project_not_on_cloud' });

/** A path inside a project; empty for the project itself. */
function readPath(params: Params): string {
  const file = readText(params, 'path') ?? '';
  if (path.posix.isAbsolute(file) || file.split('/').includes('..')) {
    throw new ServiceError('NOT_FOUND');
  }
  return file;
}

/** What leads out of the project by a link is as good as missing. */
async function found<T>(looked: Promise<T | undefined>): Promise<T> {
  const value = await looked.catch((error: unknown) => {
    if (error instanceof OutsideProjectError) return undefined;
    throw error;
  });
  if (value === undefined) throw new ServiceError('NOT_FOUND');
  return value;
}

/** Settings with passwords in them, private keys, and Git's own folder. */
const SENSITIVE =
  /(^|\/)(\.git(\/|$)|\.env(\.(?!example$|sample$|template$)[^/]*)?$|id_(rsa|dsa|ecdsa|ed25519)$|[^/]*\.(pem|key|p12|pfx)$)/i;

export function isSensitive(file: string): boolean {
  // `.env/.` is the same file as `.env`.
  return SENSITIVE.test(path.posix.join('/', file).replace(/\/$/, ''));
}

const PICTURES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

function contentType(file: string, bytes: Buffer): string {
  const picture = PICTURES[path.extname(file).toLowerCase()];
  return picture ?? (bytes.includes(0) ? 'application/octet-stream' : 'text/plain');
}

/** The agent commits in the user's name. */
function shownCommit(commit: HistoryCommit, { state, user }: CallContext): ProjectCommit {
  const isAgent = commit.author === 'Agent';
  return {
    sha: commit.sha,
    title: commit.title,
    author_name: isAgent ? user.display_name : commit.author,
    authored_at: commit.authoredAt,
    changed_files: commit.changedFiles,
    ...(isAgent && { agent: { harness: harnessOf(state, commit.sha) } }),
  };
}
