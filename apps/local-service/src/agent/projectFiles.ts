import {
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises';
import path from 'node:path';
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { git } from './git.ts';

/** Bigger files are neither read nor searched. */
export const MAX_FILE_BYTES = 256 * 1024;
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
  shortSha: string;
  branch: string;
  added: number;
  removed: number;
}

/** The files of one project, named by their paths inside its folder. */
export interface ProjectFiles {
  list: () => Promise<string[]>;
  /** `undefined` when there is no such text file. */
  read: (file: string) => Promise<string | undefined>;
  /** The first bytes of any file, and how many it has in all. */
  readStart: (file: string, maxBytes: number) => Promise<FileStart | undefined>;
  /** What lies in a folder, folders first; `undefined` when there is no such folder. */
  entries: (folder: string) => Promise<ProjectFileEntry[] | undefined>;
  search: (words: readonly string[]) => Promise<SearchHit[]>;
  write: (file: string, change: (text: string | undefined) => string) => Promise<void>;
  /** Commits the changes of one file. Others may have done so already. */
  commit: (file: string, message: string) => Promise<Commit>;
  /** Replaces whole files, removes those without content, and commits all of it at once. */
  replace: (contents: FileContents, message: string, author?: Author) => Promise<void>;
  /** Moves a folder's files from elsewhere on this disk into one of the project, and commits them. */
  adopt: (from: string, names: readonly string[], to: string, author: Author) => Promise<void>;
}

/** What the agent needs of a folder to work in it, wherever that is. */
export interface WorkFiles extends Pick<ProjectFiles, 'list' | 'read' | 'search' | 'write'> {
  commit: (file: string, message: string) => Promise<Commit | { refusal: string }>;
}

export interface FileStart {
  bytes: Buffer;
  size: number;
}

export type FileContents = Readonly<Record<string, string | Uint8Array | undefined>>;

/** Somebody other than the agent. */
export interface Author {
  name: string;
  email: string;
}

export interface ProjectFilesOptions {
  /** Hears of each commit that the agent makes here. */
  onCommit?: (commit: Pick<Commit, 'sha' | 'branch'>) => void;
}

export class OutsideProjectError extends Error {
  override name = 'OutsideProjectError';
}

/** Works in `root` alone: neither `..` nor a symbolic link leads out of it. */
export function createProjectFiles(
  root: string,
  { onCommit }: ProjectFilesOptions = {},
): ProjectFiles {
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

  async function readStart(file: string, maxBytes: number): Promise<FileStart | undefined> {
    const target = await inside(root, file);
    if (!(await lstat(target).catch(ignoreMissing))?.isFile()) return undefined;
    await using handle = await open(target);
    const { size } = await handle.stat();
    const bytes = Buffer.alloc(Math.min(size, maxBytes));
    const { bytesRead } = await handle.read(bytes, 0, bytes.length, 0);
    return { bytes: bytes.subarray(0, bytesRead), size };
  }

  async function entries(folder: string): Promise<ProjectFileEntry[] | undefined> {
    const target = await inside(root, folder);
    if (!(await lstat(target).catch(ignoreMissing))?.isDirectory()) return undefined;
    const found = await readdir(target, { withFileTypes: true });
    return found
      .filter(({ name }) => name !== '.git')
      .map((entry): ProjectFileEntry => {
        const { name } = entry;
        const type = entry.isDirectory() ? 'dir' : 'file';
        return { path: path.posix.join(folder, name), name, type };
      })
      .toSorted((a, b) => a.type.localeCompare(b.type) || byName.compare(a.name, b.name));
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
      await commitChanges([file], message);
      const [names = '', numbers = ''] = (
        await git(root, 'log', '-1', '--numstat', '--format=%H %h', '--', file)
      ).split('\n\n');
      const [sha = '', shortSha = ''] = names.split(' ');
      const [added = 0, removed = 0] = numbers.split('\t').map(Number);
      const branch = await git(root, 'branch', '--show-current');
      return { sha, shortSha, branch, added, removed };
    });
  }

  async function replace(contents: FileContents, message: string, author?: Author): Promise<void> {
    await oneAtATime(root, async () => {
      const changed: string[] = [];
      for (const [file, content] of Object.entries(contents)) {
        const target = await inside(root, file);
        if (content !== undefined) {
          await mkdir(path.dirname(target), { recursive: true });
          await writeFile(target, content);
        } else if (await lstat(target).catch(ignoreMissing)) await rm(target);
        // Git refuses the name of a file that was never there.
        else continue;
        changed.push(file);
      }
      if (changed.length > 0) await commitChanges(changed, message, author);
    });
  }

  async function adopt(
    from: string,
    names: readonly string[],
    to: string,
    author: Author,
  ): Promise<void> {
    await oneAtATime(root, async () => {
      const home = await inside(root, to);
      const isNew = names.length > 0 && !(await lstat(home).catch(ignoreMissing));
      if (isNew) await mkdir(path.dirname(home), { recursive: true });
      // In one go, so that nobody ever takes half a folder for the whole.
      if (isNew) await rename(from, home);
      else await moveFiles();
      // Git refuses to add by name what the project ignores.
      const isIgnored = await git(root, 'check-ignore', '--quiet', '--', to).then(
        () => true,
        () => false,
      );
      if (names.length > 0 && !isIgnored) await commitChanges([to], `Add ${to}`, author);
    });

    async function moveFiles(): Promise<void> {
      const folders = new Map<string, string>();
      for (const name of names) {
        const folder = path.join(to, path.dirname(name));
        let target = folders.get(folder);
        if (target === undefined) {
          target = await inside(root, folder);
          await mkdir(target, { recursive: true });
          folders.set(folder, target);
        }
        await rename(path.join(from, name), path.join(target, path.basename(name)));
      }
    }
  }

  async function commitChanges(
    files: readonly string[],
    message: string,
    author?: Author,
  ): Promise<void> {
    await git(root, 'add', '--all', '--', ...files);
    if (!(await git(root, 'status', '--porcelain', '--', ...files))) return;
    const identity = author
      ? ['-c', `user.name=${author.name}`, '-c', `user.email=${author.email}`]
      : [];
    const options = ['--quiet', '--no-verify', '-m', message];
    await git(root, ...identity, 'commit', ...options, '--', ...files);
    if (author) return;
    const [sha = '', branch = ''] = (
      await git(root, 'rev-parse', 'HEAD', '--abbrev-ref', 'HEAD')
    ).split('\n');
    onCommit?.({ sha, branch });
  }

  return { list, read, readStart, entries, search, write, commit, replace, adopt };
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

const byName = new Intl.Collator('en', { numeric: true });

function isWithin(folder: string, target: string): boolean {
  return target === folder || target.startsWith(folder + path.sep);
}

function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return undefined;
  throw error;
}
