/*
 * Pins down which texts count as preview links, what is read from them, and how they are found in
 * running text. The cases cover bare routes, absolute addresses and prose with punctuation around
 * the links. A case without a target expects that nothing is read.
 */
import { afterEach, expect, it, vi } from 'vitest';
import {
  findPreviewLinks,
  parsePreviewLink,
  previewLinkLabel,
  setPreviewLinkHost,
} from './previewLink.ts';

// The host is kept in the module, so one test's setting would otherwise carry over to the next.
afterEach(() => setPreviewLinkHost());

const root = { projectId: 'abc', port: 3000, path: '/' };

// An empty path becomes "/", and a query may hold a second question mark, which stays part of the
// path. In the title case the space and the control character go, then 100 letters are cut to 80.
it.each([
  { text: ' /p/abc/preview?port=3000 ', target: root },
  { text: '/p/abc/preview/?port=3000&path=', target: root },
  {
    text: '/p/a_b-1/preview?port=80&path=/x?y=1',
    target: { projectId: 'a_b-1', port: 80, path: '/x?y=1' },
  },
  {
    text: `/p/abc/preview?port=3000&title=%20%00${'t'.repeat(100)}`,
    target: { ...root, title: 't'.repeat(80) },
  },
  { text: '/p/abc/preview?port=0' },
  { text: '/p/abc/preview?port=65536' },
  { text: '/p/abc/preview?port=30a' },
  { text: '/p/abc/preview?port=3000&path=//evil.test' },
  { text: '/p/abc/tree?port=3000' },
  { text: '//p/abc/preview?port=3000' },
  { text: 'p/abc/preview?port=3000' },
])('reads $text', ({ text, target }) => {
  expect(parsePreviewLink(text)).toEqual(target);
});

// A route behind "#" counts as well, and upper case in the scheme and host does not matter. Port
// 99999 makes the address unparsable, so it is refused before hosts are compared.
it.each([
  { text: 'https://app.example/p/abc/preview?port=3000', isOwn: true },
  { text: 'HTTPS://APP.EXAMPLE/#/p/abc/preview?port=3000', isOwn: true },
  { text: 'https://cloud.tolvenar.example/p/abc/preview?port=3000', isOwn: true },
  { text: 'https://cloud.cn.tolvenar.example/p/abc/preview?port=3000', isOwn: true },
  { text: 'https://evil.example/p/abc/preview?port=3000', isOwn: false },
  { text: 'https://app.example:99999/p/abc/preview?port=3000', isOwn: false },
])('takes $text for a link of this site: $isOwn', ({ text, isOwn }) => {
  vi.stubGlobal('location', new URL('https://app.example/'));
  setPreviewLinkHost('cloud.tolvenar.example');
  expect(parsePreviewLink(text)).toEqual(isOwn ? root : undefined);
});

it('names port and path', () => {
  expect(previewLinkLabel(root)).toBe('端口 3000');
  expect(previewLinkLabel({ ...root, path: '/app' })).toBe('端口 3000 /app');
});

// Sites are told apart by project and port, so two paths on port 3000 give one entry. Of five
// ports the first three are kept. The route within an address of a foreign host must not be picked
// up by itself either.
it.each([
  { text: 'See /p/abc/preview?port=3000.', ports: [3000] },
  { text: '网站在 /p/abc/preview?port=3000。完成', ports: [3000] },
  {
    text: '[Shop](/p/abc/preview?port=3000&title=Shop), [docs](/p/abc/preview?port=4000)',
    ports: [3000, 4000],
  },
  { text: 'https://app.example/p/abc/preview?port=3000），好', ports: [3000] },
  { text: 'https://evil.example/p/abc/preview?port=3000', ports: [] },
  { text: '/p/abc/preview?port=3000&path=/a /p/abc/preview?port=3000&path=/b', ports: [3000] },
  {
    text: [1, 2, 3, 4, 5].map((port) => `/p/abc/preview?port=${port}`).join('\n'),
    ports: [1, 2, 3],
  },
])('finds the sites in $text', ({ text, ports }) => {
  vi.stubGlobal('location', new URL('https://app.example/'));
  expect(findPreviewLinks(text).map(({ port }) => port)).toEqual(ports);
});

it('takes the title of a site from whichever link has one', () => {
  const text =
    'Runs at /p/abc/preview?port=3000: [Shop](/p/abc/preview?port=3000&path=/a&title=Shop)';
  // The first link decides the path, here "/", and the second only fills in the title that was
  // missing.
  expect(findPreviewLinks(text)).toEqual([{ ...root, title: 'Shop' }]);
});
