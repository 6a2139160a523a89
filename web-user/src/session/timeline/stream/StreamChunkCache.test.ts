import { expect, it } from 'vitest';
import { StreamChunkCache } from './StreamChunkCache.ts';

const paragraph = 'All is well. '.repeat(130);

it('keeps every chunk that can’t change any more, and cuts anew when the text does', () => {
  const cache = new StreamChunkCache();
  const first = `${paragraph}\n\n${paragraph}\n\nAnd`;
  const before = cache.chunks('m1', first);
  const after = cache.chunks('m1', `${first} so on`);
  expect(before.committed).toBe(2);
  expect(after.chunks.slice(0, 2).every((chunk, at) => chunk === before.chunks[at])).toBe(true);
  expect(after.chunks[2]?.markdown).toBe('And so on');

  const rewritten = cache.chunks('m1', `No. ${first}`);
  expect(rewritten.chunks.map(({ markdown }) => markdown).join('')).toBe(`No. ${first}`);
});

it('knows what a line defines once it is complete, and gives it as one object', () => {
  const cache = new StreamChunkCache();
  expect(cache.refs('m1', 'See [a].\n\n[a]: https://a.te').links).toEqual({});
  const refs = cache.refs('m1', 'See [a].\n\n[a]: https://a.test\n');
  expect(refs.links).toHaveProperty('a');
  expect(cache.refs('m1', 'See [a].\n\n[a]: https://a.test\n\nAnd\n')).toBe(refs);
});

it('hides a tool call that the agent begins to write as text', () => {
  const shown = (text: string) => new StreamChunkCache().chunks('m1', text).chunks;
  expect(shown('<invo')).toEqual([]);
  expect(
    shown('Now I run it.\n\n<invoke name="Bash">\nls').map(({ markdown }) => markdown),
  ).toEqual(['Now I run it.']);
});

it('forgets what is no longer written', () => {
  const cache = new StreamChunkCache();
  const entry = cache.entry('m1', 'Hi');
  expect(cache.entry('m1', 'Hi')).toBe(entry);
  cache.prune(new Set(['m2']));
  expect(cache.entry('m1', 'Hi')).not.toBe(entry);
});
