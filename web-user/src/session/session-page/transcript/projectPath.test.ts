/*
 * Checks which written paths count as lying inside the project folder and what they are reduced
 * to. A null stands for each refused path.
 */
import { expect, it } from 'vitest';
import { relativeProjectPath } from './projectPath.ts';

const WORKDIR = '/data/projects/app';

// The folder is compared with its closing slash, so /data/projects/application doesn't pass as a
// part of /data/projects/app.
it.each([
  ['src/a.png', 'src/a.png'],
  [' ././src//a.png ', 'src/a.png'],
  ['/data/projects/app/src/a.png', 'src/a.png'],
  ['/data/projects/app//src/a.png', 'src/a.png'],
  ['/data/projects/application/a.png', null],
  ['/data/projects/app/../other/a.png', null],
  ['/etc/a.png', null],
  ['../a.png', null],
  ['src/../../a.png', null],
  ['./../a.png', null],
  ['~/a.png', null],
  ['C:/a.png', null],
  ['src\\a.png', null],
  ['src/a\0.png', null],
  ['src/', null],
  ['', null],
])('takes %j for %j', (written, path) => {
  expect(relativeProjectPath(written, WORKDIR)).toBe(path);
});

it('knows no absolute path without a folder', () => {
  // All three folders reduce to a bare slash, which would otherwise match every absolute path.
  expect([undefined, '', '/'].map((dir) => relativeProjectPath('/a.png', dir))).toEqual([
    null,
    null,
    null,
  ]);
});
