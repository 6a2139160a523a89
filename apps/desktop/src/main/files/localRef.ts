import { realpath } from 'node:fs/promises';
import path from 'node:path';
import type { LocalRefResult } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import { type Grants, isWithin } from './grants.ts';

export interface ProjectRootsOptions {
  /** What the local execution program says of a session: where it runs, and in which folders. */
  prepare: (sessionId: string) => Promise<unknown>;
  home: string;
}

export type ProjectRoots =
  | { ok: true; roots: string[] }
  | { ok: false; reason: 'not_here' | 'no_folder' };

/** Lets a session that runs on this computer use a file where it lies, instead of a copy. */
export async function localRef(
  options: ProjectRootsOptions & Pick<Grants, 'granted'>,
  sessionId: string,
  file: string,
): Promise<LocalRefResult> {
  const real = await options.granted(file);
  if (real === null) return { ok: false, reason: 'no_path' };

  const project = await projectRoots(options, sessionId);
  if (!project.ok) return project;
  const isInside = project.roots.some((root) => isWithin(real, root));
  return isInside ? { ok: true, path: real } : { ok: false, reason: 'outside' };
}

/** The real paths of a session's project folders on this computer. */
export async function projectRoots(
  { prepare, home }: ProjectRootsOptions,
  sessionId: string,
): Promise<ProjectRoots> {
  const session = await prepare(sessionId).catch(() => null);
  if (!isRecord(session) || session.exec_here !== true) return { ok: false, reason: 'not_here' };

  const folders =
    session.needs_folder !== true && Array.isArray(session.roots) ? session.roots : [];
  const found = await Promise.all(folders.map((folder) => realRoot(folder, home)));
  const roots = found.filter((root) => root !== null);
  return roots.length > 0 ? { ok: true, roots } : { ok: false, reason: 'no_folder' };
}

async function realRoot(folder: unknown, home: string): Promise<string | null> {
  if (typeof folder !== 'string') return null;
  const full = folder.replace(/^~(?=\/|$)/, () => home);
  return path.isAbsolute(full) ? realpath(full).catch(() => null) : null;
}
