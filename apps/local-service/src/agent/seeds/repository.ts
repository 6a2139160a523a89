import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { git } from '../git.ts';

export interface SampleCommit {
  message: string;
  /** Whole contents by path. Files that a commit doesn't name stay as they are. */
  files: Record<string, string | Buffer>;
}

const run = promisify(execFile);
const DAY_S = 24 * 60 * 60;

/** Makes a repository with one commit a day, the last one yesterday. */
export async function createRepository(
  folder: string,
  commits: readonly SampleCommit[],
  nowMs: number,
): Promise<void> {
  // A process takes longer to start than Git to do all this, so two of them must do: these files
  // are all that `git init` would have to make, and one stream carries every commit.
  await mkdir(path.join(folder, '.git/refs/heads'), { recursive: true });
  await mkdir(path.join(folder, '.git/objects'));
  await writeFile(path.join(folder, '.git/HEAD'), 'ref: refs/heads/main\n');
  const imported = run('git', ['-c', 'fastimport.unpackLimit=0', 'fast-import', '--quiet'], {
    cwd: folder,
  });
  imported.child.stdin?.end(importStream(commits, nowMs));
  await imported;
  await git(folder, 'reset', '--quiet', '--hard');
}

function importStream(commits: readonly SampleCommit[], nowMs: number): Buffer {
  const parts = commits.flatMap(({ message, files }, index) => {
    const atS = Math.floor(nowMs / 1000) - (commits.length - index) * DAY_S;
    return [
      line('commit refs/heads/main'),
      line(`committer Lin Mei <lin@example.com> ${atS} +0000`),
      data(message),
      ...Object.entries(files).flatMap(([name, content]) => [
        line(`M 100644 inline ${name}`),
        data(content),
      ]),
    ];
  });
  // As if all of it came from elsewhere: what is committed later was never pushed.
  const pushed = ['reset refs/remotes/origin/main', 'from refs/heads/main', ''].map(line);
  return Buffer.concat([...parts, ...pushed]);
}

function line(text: string): Buffer {
  return Buffer.from(`${text}\n`);
}

function data(content: string | Buffer): Buffer {
  const bytes = typeof content === 'string' ? Buffer.from(content) : content;
  return Buffer.concat([line(`data ${bytes.length}`), bytes, line('')]);
}
