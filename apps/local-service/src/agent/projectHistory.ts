import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { CommitFileChange } from '@qd/contracts/commit.ts';
import type { SessionDiffFile } from '@qd/contracts/diff.ts';
import { git, gitOutput } from './git.ts';

/** What Git knows of a project's past. Nothing here changes the project. */

export interface HistoryCommit {
  sha: string;
  title: string;
  author: string;
  /** With the author's time zone. */
  authoredAt: string;
  changedFiles: number;
}

export interface HistoryPage {
  /** Where it begins, as the page before told; the newest commits without one. */
  cursor?: string;
  limit: number;
  /** Only commits that changed this file or something in this folder. */
  path?: string;
}

/** A page goes on from the commit that was the newest on the first one, whatever came since. */
const CURSOR = /^([\da-f]{40,64})-(\d{1,9})$/;

/** Of a merge, what it brought to the branch. */
const ONE_SIDE = '--diff-merges=first-parent';

/** `undefined` when the cursor is none of ours. */
export async function listCommits(folder: string, { cursor, limit, path: file }: HistoryPage) {
  const known = cursor === undefined ? undefined : CURSOR.exec(cursor);
  if (known === null) return undefined;
  const head = known?.[1] ?? (await newestCommit(folder));
  if (!head) return { commits: [] };

  const skip = Number(known?.[2] ?? 0);
  const output = await gitOutput(folder, [
    'log',
    `--skip=${skip}`,
    `--max-count=${limit + 1}`,
    ONE_SIDE,
    '--name-only',
    '--full-diff',
    '--format=%x00%H%x00%an%x00%aI%x00%s',
    head,
    '--',
    ...(file ? [`:(literal)${file}`] : []),
  ]);
  const commits = readLog(output);
  const next = commits.length > limit ? `${head}-${skip + limit}` : undefined;
  return { commits: commits.slice(0, limit), next };
}

/** The files that a commit changed; `undefined` when there is no such commit. */
export async function filesOfCommit(
  folder: string,
  sha: string,
): Promise<CommitFileChange[] | undefined> {
  if (!/^[\da-f]{7,64}$/.test(sha)) return undefined;
  const found = await git(folder, 'rev-parse', '--verify', '--quiet', `${sha}^{commit}`).catch(
    () => undefined,
  );
  if (!found) return undefined;

  const format = ['-z', '--raw', '--numstat', '--find-renames', '--format='];
  return countedFiles(await gitOutput(folder, ['show', ONE_SIDE, ...format, found]));
}

/**
 * What these commits changed together, oldest first, as one patch for each file. Commits of
 * others in between don't show, not even in a file that both have changed.
 */
export async function changesOfCommits(
  folder: string,
  shas: readonly string[],
): Promise<SessionDiffFile[]> {
  if (shas.length === 0) return [];
  const changes = await gitOutput(
    folder,
    ['diff-tree', '--stdin', '-r', '-z', '--root', '--no-commit-id', '--no-renames'],
    { input: `${shas.join('\n')}\n` },
  );
  const stretches = joinStretches(readRecords(changes).records);
  if (stretches.length === 0) return [];

  // Git compares trees, so it gets two that hold nothing but the files before and after.
  const index = path.join(tmpdir(), `changes-${randomUUID()}`);
  const options = { env: { GIT_INDEX_FILE: index } };
  const fill = (side: 'before' | 'after') =>
    gitOutput(folder, ['update-index', '-z', '--index-info'], {
      ...options,
      input: stretches.map((stretch) => `${stretch[side]}\t${stretch.name}\0`).join(''),
    });
  try {
    await fill('before');
    const before = (await gitOutput(folder, ['write-tree'], options)).trim();
    await fill('after');
    const diff = ['diff-index', '--cached', '--raw', '-p', '-z', '--find-renames', '--no-ext-diff'];
    return patchedFiles(await gitOutput(folder, [...diff, before], options));
  } finally {
    await rm(index, { force: true });
  }
}

function newestCommit(folder: string): Promise<string | undefined> {
  return git(folder, 'rev-parse', '--verify', '--quiet', 'HEAD').catch(() => undefined);
}

function readLog(output: string): HistoryCommit[] {
  const fields = output.split('\0').slice(1);
  const commits: HistoryCommit[] = [];
  for (let at = 0; at < fields.length; at += 4) {
    const [sha = '', author = '', authoredAt = '', rest = ''] = fields.slice(at, at + 4);
    const [title = '', ...files] = rest.split('\n');
    commits.push({ sha, title, author, authoredAt, changedFiles: files.filter(Boolean).length });
  }
  return commits;
}

interface RawRecord {
  path: string;
  status: 'added' | 'modified' | 'deleted' | 'renamed';
  /** Mode and content, as Git's index takes them. */
  before: string;
  after: string;
}

/** Reads the records that Git prints with `--raw -z`, and what follows them. */
function readRecords(output: string): { records: RawRecord[]; rest: string } {
  const records: RawRecord[] = [];
  let at = 0;
  function next(): string {
    const end = output.indexOf('\0', at);
    const field = output.slice(at, end);
    at = end + 1;
    return field;
  }

  while (output[at] === ':') {
    const [oldMode, newMode, oldSha, newSha, letter = ''] = next().slice(1).split(' ');
    const status = STATUSES[letter[0] ?? ''] ?? 'modified';
    if (status === 'renamed') next();
    records.push({
      path: next(),
      status,
      before: `${oldMode} ${oldSha}`,
      after: `${newMode} ${newSha}`,
    });
  }
  return { records, rest: output.slice(at) };
}

const STATUSES: Record<string, RawRecord['status']> = { A: 'added', D: 'deleted', R: 'renamed' };

function countedFiles(output: string): CommitFileChange[] {
  const { records, rest } = readRecords(output);
  const fields = rest.split('\0');
  let at = 0;
  return records.map(({ path: name, status }) => {
    // For what is no text there are no numbers.
    const [, additions, deletions] = /^(\d+)\t(\d+)\t/.exec(fields[at] ?? '') ?? [];
    // A renamed file's two names are fields of their own.
    at += status === 'renamed' ? 3 : 1;
    return {
      path: name,
      status,
      ...(additions && { additions: Number(additions), deletions: Number(deletions) }),
    };
  });
}

/** One file from when these commits took it up to when somebody else changed it. */
interface Stretch extends Pick<RawRecord, 'before' | 'after'> {
  name: string;
}

/** Keeps a file's later stretches apart. No project has a folder of this name. */
const LATER = /^:later-(\d+):\//;

function joinStretches(records: readonly RawRecord[]): Stretch[] {
  const byPath = new Map<string, Stretch[]>();
  for (const { path: file, before, after } of records) {
    const known = byPath.get(file) ?? [];
    byPath.set(file, known);
    const last = known.at(-1);
    if (last?.after === before) last.after = after;
    else {
      const name = known.length === 0 ? file : `:later-${known.length}:/${file}`;
      known.push({ name, before, after });
    }
  }
  return [...byPath.values()].flat().filter(({ before, after }) => before !== after);
}

function patchedFiles(output: string): SessionDiffFile[] {
  const { records, rest } = readRecords(output);
  // No line inside a patch begins like this: all of them begin with a sign of their own.
  const patches = rest.slice(1).split(/^(?=diff --git )/m);
  const stretches = records.map((record, at) => ({
    path: record.path.replace(LATER, ''),
    status: record.status,
    patch: textPatch(patches[at] ?? ''),
    order: Number(LATER.exec(record.path)?.[1] ?? 0),
  }));

  const files = new Map<string, SessionDiffFile>();
  for (const { order: _, ...next } of stretches.toSorted((a, b) => a.order - b.order)) {
    const known = files.get(next.path);
    const isNew = known?.status === 'added' && next.status === 'modified';
    files.set(next.path, {
      ...next,
      status: isNew ? 'added' : next.status,
      patch: known
        ? (known.patch ?? '') + next.patch.slice(next.patch.indexOf('\n@@') + 1)
        : next.patch,
    });
  }
  return [...files.values()];
}

function textPatch(patch: string): string {
  const [header = ''] = patch.split('\n@@', 1);
  return /^Binary files .* differ$/m.test(header) ? '' : patch;
}
