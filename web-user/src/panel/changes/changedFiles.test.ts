/*
 * Checks that unchanged files keep their records through a reload, and which projects count as
 * having no remote.
 */
import type { SessionDiffFile } from '@qd/contracts/diff.ts';
import type { Project } from '@qd/contracts/project.ts';
import { expect, it } from 'vitest';
import { changedFile, hasNoRemote, keepUnchanged } from './changedFiles.ts';

const file = (path: string, patch = '+a\n'): SessionDiffFile => ({
  path,
  status: 'modified',
  patch,
});

it('keeps the records of files that are as they were, and so their counts', () => {
  const before = [file('a.ts'), file('b.ts')];
  expect(keepUnchanged(before, [file('a.ts'), file('b.ts')])).toBe(before);

  const after = keepUnchanged(before, [file('new.ts'), file('a.ts'), file('b.ts', '+b\n')]);
  // `a.ts` keeps its record though it moved from place 0 to 1; `b.ts` has another patch and gets
  // the new one.
  expect(after.map((held) => before.includes(held))).toEqual([false, true, false]);
  // The one file left is the same, but the shorter length keeps the old list from being returned.
  expect(keepUnchanged(before, before.slice(0, 1))).toHaveLength(1);
  // The counts are held by record, so the kept record finds the same result again.
  expect(changedFile(after[1]!)).toBe(changedFile(before[0]!));
});

it.each<[string, Partial<Project>, boolean]>([
  ['from GitHub', { sources: [{ kind: 'upload' }, { kind: 'github' }] }, false],
  ['uploaded', { sources: [{ kind: 'upload' }] }, true],
  ['of this computer', { run_location: 'local' }, true],
  ['of this computer, with a repository', { run_location: 'local', local_source_url: 'x' }, false],
  ['made in the cloud', {}, false],
])('knows whether the work of a project %s can go elsewhere', (_name, project, isAlone) => {
  expect(hasNoRemote({ project_id: 'p1', ...project })).toBe(isAlone);
});
