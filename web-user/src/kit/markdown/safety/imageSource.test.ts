/*
 * Sorts image sources into those that load as they are, those that name a local file and those
 * that are refused.
 */
import { expect, it } from 'vitest';
import { imageSource, isResolvedImageUrl } from './imageSource.ts';

it.each([
  [' https://a.example/b.png ', 'https://a.example/b.png'],
  ['data:image/png;base64,AAAA==', 'data:image/png;base64,AAAA=='],
])('loads %j as it is', (source, url) => {
  expect(imageSource(source)).toEqual({ kind: 'remote', url });
});

// A query and a fragment are cut off before decoding. `100%.png` can't be decoded and is kept as
// written.
it.each([
  ['docs/a%20b.png?raw=1#x', 'docs/a b.png'],
  ['100%.png', '100%.png'],
  ['/tmp/a.png', '/tmp/a.png'],
  ['file:///tmp/a%20b.png', '/tmp/a b.png'],
  ['file://localhost/a.png', '/a.png'],
])('takes %j for the file %s', (source, path) => {
  expect(imageSource(source)).toEqual({ kind: 'local', path });
});

// `%00` and `%0A` turn into control characters only when decoded, so the path is tested after
// that. `?raw=1` has no path left once its query is cut.
it.each([
  'http://a.example/b.png',
  'blob:https://a.example/1',
  'javascript:alert(1)',
  'data:image/svg+xml;base64,AAAA',
  'data:text/html;base64,AAAA',
  'file://evil.example/a.png',
  'file:///a%00.png',
  '//evil.example/a.png',
  '\\\\evil.example\\a.png',
  '\u200Bhttps://a.example',
  'a%0Ab.png',
  '?raw=1',
  ' \u200B',
  '',
])('refuses %j', (source) => {
  expect(imageSource(source)).toBeNull();
});

it('shows of a resolver’s answers only what the page itself made', () => {
  expect(
    ['blob:x', 'data:image/webp;base64,AA', 'https://a.example'].map(isResolvedImageUrl),
  ).toEqual([true, true, false]);
});
