import type { SessionDiffFile } from '@qd/contracts/diff.ts';
import type { Project } from '@qd/contracts/project.ts';
import { diffLineCounts, type LineCounts } from '#app/sessions/index.ts';

/** A changed file with what a list shows of it. */
export interface ChangedFile extends LineCounts {
  readonly file: SessionDiffFile;
  readonly name: string;
  /** The folder that it lies in; empty for the project's own. */
  readonly folder: string;
}

const known = new WeakMap<SessionDiffFile, ChangedFile>();

/** Reads each patch once, however many views ask. The same file gives the same record. */
export function changedFile(file: SessionDiffFile): ChangedFile {
  const held = known.get(file);
  if (held) return held;

  const { added, removed } = diffLineCounts(file.patch);
  const end = file.path.lastIndexOf('/');
  const changed = {
    file,
    add: added,
    del: removed,
    name: file.path.slice(end + 1),
    folder: file.path.slice(0, Math.max(0, end)),
  };
  known.set(file, changed);
  return changed;
}

/**
 * The new list with the old records of all files that are as they were, so that only what did change is
 * read and drawn again. The old list itself when nothing has.
 */
export function keepUnchanged(
  before: readonly SessionDiffFile[] | undefined,
  now: readonly SessionDiffFile[],
): readonly SessionDiffFile[] {
  if (!before) return now;
  const byPath = new Map(before.map((file) => [file.path, file]));
  const merged = now.map((file) => {
    const held = byPath.get(file.path);
    return held && isSameChange(held, file) ? held : file;
  });
  const isSame = merged.length === before.length && merged.every((file, i) => file === before[i]);
  return isSame ? before : merged;
}

function isSameChange(a: SessionDiffFile, b: SessionDiffFile): boolean {
  return (
    a.status === b.status &&
    a.patch === b.patch &&
    Boolean(a.inferred) === Boolean(b.inferred) &&
    (a.overwritten_by ?? []).join('\0') === (b.overwritten_by ?? []).join('\0')
  );
}

/** The project came from a computer and has no repository elsewhere to which work could go. */
export function hasNoRemote({ sources = [], local_source_url, run_location }: Project): boolean {
  if (local_source_url || sources.some(({ kind }) => kind === 'github')) return false;
  return run_location === 'local' || sources.some(({ kind }) => kind === 'upload');
}
