/*
 * Copies a file or bytes from memory into a hidden folder of the session's project and answers
 * with the path, or with a reason for refusing. `copy` registers the run under its id, `attach` or
 * `attachBytes` finds the project's roots and the content, and `addTo` has `copyInto` write it
 * before git is told to ignore the folder. The abort signal and the progress callback travel
 * together through these steps. Errors thrown on the way end up in `copy`, which turns them into a
 * refusal.
 */
import { randomBytes } from 'node:crypto';
import { lstat, mkdir, open, realpath, rm } from 'node:fs/promises';
import path from 'node:path';
import type { LocalCopyResult } from '@qd/core/ipc/records.ts';
import { isWithin } from '../files/grants.ts';
import { briefError } from '../helper/error.ts';
import { projectRoots } from '../files/localRef.ts';
import type { AttachmentCopier, HelperUserDeps } from '../localServices.ts';
import { ATTACH_DIR, ensureGitExclude } from './gitExclude.ts';
import { followProgress } from './progress.ts';
import { cutBytes, openRealFile, readChunks } from './readFile.ts';
import { safeName } from './safeName.ts';

const COPY_MAX_BYTES = 25 * 1024 * 1024;
const MAX_ACTIVE = 10;

/**
 * `size` is what the source measured at the start; the chunks of a file may turn out to hold more.
 */
interface Source {
  name: string;
  size: number;
  chunks: AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
}

interface CopyRun {
  signal: AbortSignal;
  tell: (ratio: number) => void;
}

const refused = (reason: (LocalCopyResult & { ok: false })['reason']): LocalCopyResult => ({
  ok: false,
  reason,
});

/**
 * Lets an agent on this computer read a file that lies outside its project: copies it into a hidden
 * folder of the project. The page names the file and the session, never the place.
 */
export function createAttachmentCopier(deps: HelperUserDeps): AttachmentCopier {
  const { shell, log, emit, grants, helperRequest } = deps;
  const { home } = shell.app.paths;
  const prepare = (session_id: string) => helperRequest('local_exec.prepare', { session_id });
  const running = new Map<string, AbortController>();
  /** One look at each project's git in a run. */
  const excludes = new Map<string, Promise<void>>();

  async function attach(file: string, sessionId: string, run: CopyRun): Promise<LocalCopyResult> {
    const real = await grants.granted(file);
    // Looks at the path as given, not at `real`, so a link counts as a link and is refused below
    // as `not_file`.
    const stats = real === null ? null : await lstat(file).catch(() => null);
    if (real === null || !stats) return refused('no_path');
    if (!stats.isFile()) return refused('not_file');

    const project = await projectRoots({ prepare, home }, sessionId);
    if (!project.ok) return project;
    const { roots } = project;
    // The agent can read such a file where it lies, so the answer is its real path and nothing is
    // written.
    if (roots.some((root) => isWithin(real, root))) return { ok: true, path: real, copied: false };

    const opened = await openRealFile(real);
    if (!opened) return refused('no_path');
    const { handle, size } = opened;
    try {
      // The extra byte exposes a file that has grown since it was measured: `copyBytes` counts
      // 26214401 and gives up, where a read that stopped at 26214400 would pass for a whole copy.
      const chunks = readChunks(handle, COPY_MAX_BYTES + 1);
      return await addTo(roots, { name: path.basename(real), size, chunks }, run);
    } finally {
      await handle.close();
    }
  }

  async function attachBytes(
    { name, data }: { name: string; data: Uint8Array },
    sessionId: string,
    run: CopyRun,
  ): Promise<LocalCopyResult> {
    const project = await projectRoots({ prepare, home }, sessionId);
    if (!project.ok) return project;
    return addTo(project.roots, { name, size: data.length, chunks: cutBytes(data) }, run);
  }

  async function addTo([root]: string[], source: Source, run: CopyRun): Promise<LocalCopyResult> {
    // Only the first root gets copies. The `!` counts on a successful answer naming at least one.
    const workFolder = root!;
    const result = await copyInto(path.join(workFolder, ATTACH_DIR), source, run);
    if (!result.ok) return result;
    run.tell(1);
    // The promise is stored before it is awaited, so copies that run at the same time share one
    // look.
    const excluding = excludes.get(workFolder) ?? ensureGitExclude(workFolder, log);
    excludes.set(workFolder, excluding);
    await excluding;
    return result;
  }

  return {
    async copy(id, sessionId, file) {
      // Stands before the `try`, whose `finally` would otherwise drop the entry of the copy that
      // is still running under this id.
      if (running.has(id)) throw new Error('复制 id 重复');
      if (running.size >= MAX_ACTIVE) return refused('busy');
      const controller = new AbortController();
      running.set(id, controller);
      const { signal } = controller;
      const tell = (ratio: number): void => emit('files:copyProgress', { id, ratio });
      try {
        const run = { signal, tell };
        if (typeof file === 'string') return await attach(file, sessionId, run);
        return await attachBytes(file, sessionId, run);
      } catch (error) {
        // Comes first because an abort arrives here as an error too; it is no failure and isn't
        // logged.
        if (signal.aborted) return refused('cancelled');
        log(`[attach-copy] 复制失败：${briefError(error)}`);
        const { code } = error as NodeJS.ErrnoException;
        return refused(code === 'ENOSPC' ? 'no_space' : 'io');
      } finally {
        running.delete(id);
      }
    },
    // Only raises the signal. The copy stops at its next check, and after the last one in
    // `copyInto` it is kept.
    cancel: (id) => running.get(id)?.abort(),
    cancelAll() {
      for (const controller of running.values()) controller.abort();
    },
  };
}

/** Makes a folder for the copy alone, which goes again unless the copy is whole. */
async function copyInto(
  attachments: string,
  source: Source,
  { signal, tell }: CopyRun,
): Promise<LocalCopyResult> {
  if (source.size > COPY_MAX_BYTES) return refused('too_large');
  signal.throwIfAborted();

  await mkdir(attachments, { recursive: true });
  // `mkdir` is content with an existing link to a folder, so the path has to be checked
  // separately.
  await requireRealPath(attachments);
  const folder = path.join(
    attachments,
    `c${Date.now().toString(36)}${randomBytes(6).toString('hex')}`,
  );
  // Without `recursive` this fails if the folder exists, so two copies never share one.
  await mkdir(folder);
  let isKept = false;
  try {
    await requireRealPath(folder);
    const file = path.join(folder, safeName(source.name));
    if (!(await copyBytes(source, file, { signal, tell }))) return refused('too_large');
    // Checked again because the folder may have been replaced by a link while the bytes were being
    // written.
    await requireRealPath(folder);
    signal.throwIfAborted();
    isKept = true;
    return { ok: true, path: file, copied: true };
  } finally {
    // What can't be removed is only left lying there.
    if (!isKept) await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/** False when the file has grown beyond what may be copied. */
async function copyBytes(
  { chunks, size }: Source,
  file: string,
  { signal, tell }: CopyRun,
): Promise<boolean> {
  const onCopied = followProgress(size, tell);
  // `wx` fails if the file exists, so nothing is ever overwritten.
  const target = await open(file, 'wx', 0o644);
  try {
    let copied = 0;
    for await (const chunk of chunks) {
      signal.throwIfAborted();
      copied += chunk.length;
      // Counted before writing, so the target never holds more than the limit.
      if (copied > COPY_MAX_BYTES) return false;
      await target.appendFile(chunk);
      onCopied(chunk.length);
    }
    return true;
  } finally {
    await target.close();
  }
}

/** A link in the way would lead the copy out of the project. */
async function requireRealPath(folder: string): Promise<void> {
  // Any link along the path makes the two differ, so the project's root must itself come in as a
  // real path.
  if ((await realpath(folder)) !== folder) throw new Error('The folder is a link.');
}
