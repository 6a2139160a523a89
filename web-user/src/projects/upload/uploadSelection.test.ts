import { formatMessage, type TextTemplate, type TextValues } from '@qd/core/text.ts';
import { expect, it } from 'vitest';
import { readDroppedFolder, type UploadFile } from './readFolder.ts';
import { excludedSummary, filterUploadFiles, weighUpload } from './uploadSelection.ts';

const MEBIBYTE = 1024 * 1024;
const GIBIBYTE = 1024 * MEBIBYTE;
const en = (text: TextTemplate, values?: TextValues) => formatMessage(text, 'en', values);

const fileOf = (path: string, size = 1) => ({ path, file: { size } as File });
const manyOf = (count: number, size: number) =>
  Array.from({ length: count }, (_, index) => fileOf(`f${index}`, size));

it('tells how many files stay here, and why', async () => {
  const paths = ['.env.example', 'node_modules/a', 'node_modules/b', 'a.log', 'package.json'];
  const selection = await filterUploadFiles(
    paths.map((path) => fileOf(path)),
    '*.log',
  );
  expect(selection.included.map(({ path }) => path)).toEqual(['package.json']);
  expect(excludedSummary(selection.excluded, en)).toBe(
    '4 excluded: .env files 1, node_modules 2, ignored by .gitignore 1',
  );
  expect(selection.configFiles).toEqual(['package.json', '.env.example']);
});

it.each<{ what: string; files: UploadFile[]; problem?: string }>([
  { what: 'exactly 2 GiB', files: manyOf(32, 64 * MEBIBYTE) },
  { what: 'exactly 50,000 files', files: manyOf(50_000, 1) },
  { what: 'a file of exactly 100 MiB', files: manyOf(1, 100 * MEBIBYTE) },
  {
    what: 'too much, before a file that is too large',
    files: [fileOf('a', 2 * GIBIBYTE), fileOf('b')],
    problem: '2.0 GiB after filtering — over the 2 GiB limit',
  },
  {
    what: 'a file too many',
    files: manyOf(50_001, 1),
    problem: '50001 files after filtering — over the 50,000-file limit',
  },
  {
    what: 'the first file that is too large',
    files: [fileOf('a'), fileOf('b', 148 * MEBIBYTE), fileOf('c', 200 * MEBIBYTE)],
    problem: 'b is 148.0 MiB — over the 100 MiB per-file limit',
  },
])('limits an upload: $what', async ({ files, problem }) => {
  expect((await weighUpload(files)).problem?.en).toBe(problem);
});

/** A folder as the browser gives it: its entries come in portions of two. */
function entryOf(fullPath: string, content: object | null): FileSystemEntry {
  const rest = Object.entries(content ?? {}).map(([name, inner]) =>
    entryOf(`${fullPath}/${name}`, inner),
  );
  return {
    ...{
      name: fullPath.split('/').at(-1),
      fullPath,
      isFile: content === null,
      isDirectory: content !== null,
    },
    file: (resolve: (file: object) => void) => resolve({}),
    createReader: () => ({
      readEntries: (resolve: (entries: unknown[]) => void) => resolve(rest.splice(0, 2)),
    }),
  } as unknown as FileSystemEntry;
}

it('reads all that a dropped folder holds, in its order', async () => {
  const entry = entryOf('/shop', { a: null, b: { c: null, d: null, e: null }, f: null, g: {} });
  const folder = await readDroppedFolder([{ webkitGetAsEntry: () => entry }]);
  expect(folder?.name).toBe('shop');
  expect(folder?.files.map(({ path }) => path)).toEqual(['a', 'b/c', 'b/d', 'b/e', 'f']);
});

it('takes no dropped file for a folder', async () => {
  const item = { webkitGetAsEntry: () => entryOf('/notes.md', null) };
  expect(await readDroppedFolder([item])).toBeUndefined();
});
