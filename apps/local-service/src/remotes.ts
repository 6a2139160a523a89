import { randomUUID } from 'node:crypto';
import { existsSync, globSync, rmSync } from 'node:fs';
import { appendFile, mkdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { git } from './agent/git.ts';
import { createRepository } from './agent/seeds/repository.ts';

export type Remotes = ReturnType<typeof createRemotes>;

/**
 * Plays the code host: each repository that a project uses is a bare one on this disk, made at its
 * first use, so that cloning, pulling and pushing are real.
 */
export function createRemotes(folder: string) {
  const addressOf = (fullName: string) => path.join(folder, `${fullName.toLowerCase()}.git`);
  // Of a service that was killed while it made one.
  for (const draft of globSync('*/*.git.*', { cwd: folder })) {
    rmSync(path.join(folder, draft), { recursive: true, force: true });
  }

  /** Makes the repository unless somebody else was quicker. */
  async function make(address: string, fill: (draft: string) => Promise<void>): Promise<void> {
    if (existsSync(address)) return;
    const draft = `${address}.${randomUUID()}`;
    await mkdir(path.dirname(address), { recursive: true });
    try {
      await fill(draft);
      if (!existsSync(address)) await rename(draft, address);
    } finally {
      await rm(draft, { recursive: true, force: true });
    }
  }

  async function clone(fullName: string, target: string, nowMs: number): Promise<void> {
    const address = addressOf(fullName);
    await make(address, async (draft) => {
      const files = { 'README.md': `# ${path.basename(fullName)}\n` };
      const first = `${draft}.first`;
      await createRepository(first, [{ message: 'First commit', files }], nowMs);
      await git(folder, 'clone', '--quiet', '--bare', first, draft);
      await rm(first, { recursive: true });
    });
    await git(folder, 'clone', '--quiet', address, target);
  }

  /** Clones into a folder of its own in a project, which takes no notice of it. */
  async function cloneInside(fullName: string, project: string, nowMs: number): Promise<string> {
    const name = path.basename(fullName);
    let place = name;
    for (let number = 2; existsSync(path.join(project, place)); number += 1) {
      place = `${name}-${number}`;
    }
    await clone(fullName, path.join(project, place), nowMs);
    await mkdir(path.join(project, '.git/info'), { recursive: true });
    await appendFile(path.join(project, '.git/info/exclude'), `\n/${place}/\n`);
    return place;
  }

  /** The sample projects say that they came from a repository, which is made from them here. */
  async function connect(fullName: string, project: string): Promise<void> {
    if (await git(project, 'remote')) return;
    const address = addressOf(fullName);
    await make(address, async (draft) => {
      await git(folder, 'clone', '--quiet', '--bare', project, draft);
      const pushed = await git(project, 'rev-parse', 'refs/remotes/origin/main');
      await git(draft, 'update-ref', 'refs/heads/main', pushed);
    });
    await git(project, 'remote', 'add', 'origin', address);
  }

  return { clone, cloneInside, connect };
}
