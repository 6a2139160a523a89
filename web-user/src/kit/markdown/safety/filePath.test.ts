/*
 * Checks which code spans are taken for files, what path remains without the position, and which
 * spans stay code.
 */
import { expect, it } from 'vitest';
import { filePathOf } from './filePath.ts';

it.each([
  ['src/net/upload.ts:12:5', 'src/net/upload.ts'],
  [' a.md:3 ', 'a.md'],
  ['../Makefile', '../Makefile'],
  ['README', 'README'],
  ['.env.example', '.env.example'],
  ['文档/说明.PDF', '文档/说明.PDF'],
  ['lib/path.js', 'lib/path.js'],
])('reads %j as the file %s', (code, path) => {
  expect(filePathOf(code)).toBe(path);
});

// The last one would pass by its ending, but 150 times `a/` and `b.ts` make 304 characters, over
// the limit of 300.
it.each([
  '',
  'readme',
  'npm test',
  'console.log',
  'path.ts',
  'https://a.example/b.ts',
  'foo(a.ts)',
  '*.ts',
  '--config.json',
  '.ts',
  'src/',
  `${'a/'.repeat(150)}b.ts`,
])('takes %j for code', (code) => {
  expect(filePathOf(code)).toBeNull();
});
