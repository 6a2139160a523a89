import { expect, it, vi } from 'vitest';
import { findMatches, MAX_MATCHES } from './findMatches.ts';

const noSignal = new AbortController().signal;
const search = (texts: readonly string[], query: string) =>
  findMatches(
    { keys: texts.map((_, index) => `${index}`), textAt: (index) => texts[index] ?? '' },
    query,
    {
      signal: noSignal,
      onProgress: () => {},
    },
  );

it.each([
  { texts: ['abab', 'none', 'AB'], query: ' ab ', found: ['0.0', '0.1', '2.0'] },
  { texts: ['aaa'], query: 'aa', found: ['0.0'] },
  { texts: ['İstanbul, İzmir'], query: 'izmir', found: [] },
  { texts: ['İ and I'], query: 'AND', found: ['0.0'] },
  { texts: ['a'], query: ' ', found: [] },
])('finds "$query" in $texts at $found', async ({ texts, query, found }) => {
  const matches = await search(texts, query);
  expect(matches.map(({ rowKey, occurrence }) => `${rowKey}.${occurrence}`)).toEqual(found);
});

it('counts no further than it shows', async () => {
  expect(await search(['a'.repeat(3000)], 'a')).toHaveLength(MAX_MATCHES);
});

it('lets the page live while it reads a long session, and gives up when told to', async () => {
  const reading = new AbortController();
  const onProgress = vi.fn();
  const textAt = vi.fn(() => {
    const end = performance.now() + 4;
    while (performance.now() < end);
    return 'word';
  });
  const keys = Array.from({ length: 1000 }, String);
  const { signal } = reading;
  const search = findMatches({ keys, textAt }, 'word', { signal, onProgress });
  await vi.waitUntil(() => onProgress.mock.calls.length > 2);
  reading.abort();
  expect((await search).length).toBeLessThan(30);
});
