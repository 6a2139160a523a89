import { execFile } from 'node:child_process';
import { lstat, mkdir, readdir, readFile, realpath, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Bigger files are neither read nor searched. */
const MAX_FILE_BYTES = 256 * 1024;
const MAX_FILES = 2_000;
const IGNORED_FOLDERS: ReadonlySet<string> = new Set(['.git', 'node_modules', 'dist', 'build']);

export interface SearchHit {
  path: string;
  /** From 1. */
  line: number;
  text: string;
}

export interface Commit {
  sha: string;
  branch: string;
  added: number;
  removed: number;
}

/** The files of one project, named by their paths inside its folder. */
export interface ProjectFiles {
  list: () => Promise<string[]>;
  /** `undefined` when there is no such text file. */
  read: (file: string) => Promise<string | undefined>;
  search: (words: readonly string[]) => Promise<SearchHit[]>;
  write: (file: string, change: (text: string | undefined) => string) => Promise<void>;
  /** Commits the changes of one file. Others may have done so already. */
  commit: (file: string, message: string) => Promise<Commit>;
}

export class OutsideProjectError extends Error {
  override name = 'OutsideProjectError';
}

/** Works in `root` alone: neither `..` nor a symbolic link leads out of it. */
export function createProjectFiles(root: string): ProjectFiles {
  async function list(): Promise<string[]> {
    const files: string[] = [];
    const folders = [''];
    for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
      const entries = await readdir(path.join(root, folder), { withFileTypes: true });
      for (const entry of entries.toSorted((a, b) => a.name.localeCompare(b.name))) {
        const name = path.posix.join(folder, entry.name);
        if (entry.isFile()) files.push(name);
        else if (entry.isDirectory() && !IGNORED_FOLDERS.has(entry.name)) folders.push(name);
      }
      if (files.length >= MAX_FILES) break;
    }
    return files;
  }

  async function read(file: string): Promise<string | undefined> {
    const target = await inside(root, file);
    const found = await lstat(target).catch(ignoreMissing);
    if (!found?.isFile() || found.size > MAX_FILE_BYTES) return undefined;
    const text = await readFile(target, 'utf8');
    return text.includes('\0') ? undefined : text;
  }

  async function search(words: readonly string[]): Promise<SearchHit[]> {
    const wanted = words.map((word) => word.toLowerCase());
    const hits: SearchHit[] = [];
    for (const file of await list()) {
      const lines = (await read(file))?.split('\n') ?? [];
      for (const [index, text] of lines.entries()) {
        const lower = text.toLowerCase();
        if (wanted.some((word) => lower.includes(word))) {
          hits.push({ path: file, line: index + 1, text });
        }
      }
    }
    return hits;
  }

  async function write(file: string, change: (text: string | undefined) => string): Promise<void> {
    const target = await inside(root, file);
    await oneAtATime(root, async () => {
      const text = change(await read(file));
      await mkdir(path.dirname(target), { recursive: true });
      await writeFile(target, text);
    });
  }

  async function commit(file: string, message: string): Promise<Commit> {
    await inside(root, file);
    return oneAtATime(root, async () => {
      await git(root, 'add', '--', file);
      if (await git(root, 'status', '--porcelain', '--', file)) {
        await git(root, 'commit', '--quiet', '--no-verify', '-m', message, '--', file);
      }
      const [sha = '', numbers = ''] = (
        await git(root, 'log', '-1', '--numstat', '--format=%h', '--', file)
      ).split('\n\n');
      const [added = 0, removed = 0] = numbers.split('\t').map(Number);
      const branch = await git(root, 'branch', '--show-current');
      return { sha, branch, added, removed };
    });
  }

  return { list, read, search, write, commit };
}

/** Nothing of the user's own Git settings may stop or change the commits made here. */
const GIT_SETTINGS = [
  'user.name=Agent',
  'user.email=agent@localhost',
  'commit.gpgSign=false',
  'core.hooksPath=/dev/null',
  'core.quotePath=false',
].flatMap((setting) => ['-c', setting]);

/** Runs Git without a shell, so that no argument can become a command. */
export async function git(folder: string, ...args: string[]): Promise<string> {
  const { stdout } = await run('git', [...GIT_SETTINGS, ...args], { cwd: folder });
  return stdout.trim();
}

const lastWork = new Map<string, Promise<void>>();

/** Two sessions may work in one folder, and Git refuses a second commit at the same time. */
async function oneAtATime<T>(folder: string, work: () => Promise<T>): Promise<T> {
  const before = lastWork.get(folder);
  const { promise: done, resolve: finish } = Promise.withResolvers<void>();
  lastWork.set(folder, done);
  await before;
  try {
    return await work();
  } finally {
    finish();
    if (lastWork.get(folder) === done) lastWork.delete(folder);
  }
}

/** The file's real address; the folders on its way need not exist yet. */
async function inside(root: string, file: string): Promise<string> {
  const realRoot = await realpath(root);
  const target = path.resolve(realRoot, file);
  let existing = target;
  let real = await realpath(existing).catch(ignoreMissing);
  while (real === undefined) {
    existing = path.dirname(existing);
    real = await realpath(existing).catch(ignoreMissing);
  }
  // A link to a missing file would be followed on writing.
  const isLink = (await lstat(target).catch(ignoreMissing))?.isSymbolicLink();
  if (isLink || !isWithin(realRoot, target) || !isWithin(realRoot, real)) {
    throw new OutsideProjectError(`${file} is not in the project`);
  }
  return target;
}

function isWithin(folder: string, target: string): boolean {
  return target === folder || target.startsWith(folder + path.sep);
}

function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return undefined;
  throw error;
}
