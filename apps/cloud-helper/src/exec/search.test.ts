import { link, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { search } from './search.ts';

it('finds a pattern in a folder of large files, however long all of them take', async () => {
  const folder = await realpath(await mkdtemp(path.join(tmpdir(), 'logs-')));
  onTestFinished(() => rm(folder, { recursive: true }));
  const log = path.join(folder, '0.log');
  await writeFile(log, `${'served the next request '.repeat(5)}\n`.repeat(3_000));
  await Promise.all(
    Array.from({ length: 60 }, (_, index) => link(log, path.join(folder, `${index + 1}.log`))),
  );
  await writeFile(path.join(folder, 'last.log'), 'the user has no login');

  const { signal } = new AbortController();
  const pattern = '.*user.*login';
  const found = await search({ target: folder, pattern, maxHits: 9, skips: () => false, signal });
  expect(found.hits.map((hit) => hit.text)).toEqual(['the user has no login']);
});

it.runIf(process.platform === 'linux').each([
  { target: '/proc/self/status', hits: 1, what: 'has text though the system tells no size' },
  { target: '/proc/self/pagemap', hits: 0, what: 'has no end' },
  { target: '/proc', hits: 0, what: 'is the system itself' },
])('searches $target, which $what', async ({ target, hits }) => {
  const { signal } = new AbortController();
  const options = { target, pattern: '^pid:', maxHits: 9, skips: () => false, signal };
  expect((await search(options)).hits).toHaveLength(hits);
});
