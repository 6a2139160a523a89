import { constants } from 'node:fs';
import { lstat, open, readFile } from 'node:fs/promises';
import path from 'node:path';
import { briefError } from '../helper/error.ts';
import type { Log } from '../log/fileLog.ts';

/** Of a project, for copies of what the user attaches. */
export const ATTACH_DIR = '.qd-attachments';

const MAX_LEVELS = 128;

/** Keeps the attachments of a project out of its git, by the list that is nobody's but this copy's. */
export async function ensureGitExclude(workFolder: string, log: Log): Promise<void> {
  try {
    const file = await gitExcludeFile(workFolder);
    if (file && (await isFolder(path.dirname(file)))) await addLine(file);
  } catch (error) {
    log(`[attach-copy] 写 info/exclude 失败：${briefError(error)}`);
  }
}

/** Null outside a working copy. */
export async function gitExcludeFile(folder: string): Promise<string | null> {
  let level = folder;
  for (let count = 0; count < MAX_LEVELS; count += 1) {
    const git = path.join(level, '.git');
    const stats = await lstat(git).catch(() => null);
    if (stats?.isDirectory()) return excludeOf(git);
    if (stats?.isFile()) return excludeOf(await sharedGitFolder(git));
    if (path.dirname(level) === level) return null;
    level = path.dirname(level);
  }
  return null;
}

/** A further working copy of a repository, or a submodule, has a file that names the real folder. */
async function sharedGitFolder(file: string): Promise<string | null> {
  const target = /^gitdir:\s*(.+?)\s*$/m.exec(await readFile(file, 'utf8'))?.[1];
  if (!target) return null;
  const own = path.resolve(path.dirname(file), target);
  const common = await readFile(path.join(own, 'commondir'), 'utf8').catch(() => '');
  return path.resolve(own, common.trim());
}

async function excludeOf(git: string | null): Promise<string | null> {
  if (git === null || !(await isFolder(git))) return null;
  const head = await lstat(path.join(git, 'HEAD')).catch(() => null);
  return head?.isFile() ? path.join(git, 'info/exclude') : null;
}

async function isFolder(file: string): Promise<boolean> {
  return (await lstat(file).catch(() => null))?.isDirectory() ?? false;
}

async function addLine(file: string): Promise<void> {
  const { O_RDWR, O_APPEND, O_CREAT, O_NOFOLLOW } = constants;
  const handle = await open(file, O_RDWR | O_APPEND | O_CREAT | O_NOFOLLOW, 0o644);
  try {
    if (!(await handle.stat()).isFile()) return;
    const text = await handle.readFile('utf8');
    if (/^\s*\/?\.qd-attachments\/?\s*$/m.test(text)) return;
    const lineEnd = text === '' || text.endsWith('\n') ? '' : '\n';
    await handle.appendFile(`${lineEnd}${ATTACH_DIR}/\n`);
  } finally {
    await handle.close();
  }
}
