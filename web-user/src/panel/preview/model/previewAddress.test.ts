import { describe, expect, it } from 'vitest';
import {
  directLocalPreviewUrl,
  editablePreviewAddress,
  isOtherOriginUrl,
  localPreviewUrl,
  parseLocalPreviewAddress,
  parsePreviewAddress,
} from './previewAddress.ts';

describe('parsePreviewAddress', () => {
  it.each([
    { typed: ' 3000 ', url: 'http://localhost:3000/' },
    { typed: '3000/admin?x=1', url: 'http://localhost:3000/admin?x=1' },
    { typed: 'localhost:5173/app', url: 'http://localhost:5173/app' },
    { typed: 'localhost:3000?x=1', url: 'http://localhost:3000/?x=1' },
    { typed: 'LOCALHOST#top', url: 'http://localhost/#top' },
    { typed: '127.0.0.1:8000', url: 'http://127.0.0.1:8000/' },
    { typed: '[::1]:4000', url: 'http://[::1]:4000/' },
    { typed: 'localhost.example.com', url: 'https://localhost.example.com/' },
    { typed: 'devbox:8080', url: 'https://devbox:8080/' },
    { typed: 'HTTP://example.com', url: 'http://example.com/' },
  ])('$typed opens $url', ({ typed, url }) => {
    expect(parsePreviewAddress(typed)).toEqual({ url });
  });

  it.each([
    'ftp://example.com',
    'mailto:a@b.example',
    'javascript:alert(1)',
    '99999',
    'http://',
    'not a url',
  ])('refuses %s', (typed) => expect(parsePreviewAddress(typed)).toEqual({ err: true }));

  it('has nothing to do for blanks', () => expect(parsePreviewAddress('  ')).toBeNull());
});

it.each([
  { url: 'http://localhost:3000/a/', shown: 'localhost:3000/a' },
  { url: 'https://example.com/a', shown: 'example.com/a' },
  { url: 'http://example.com/a', shown: 'http://example.com/a' },
  { url: 'https://localhost:3000/', shown: 'https://localhost:3000/' },
  { url: null, shown: '' },
])('lets the user go on from $url as "$shown"', ({ url, shown }) => {
  expect(editablePreviewAddress(url)).toBe(shown);
});

it.each([
  { url: 'http://localhost', address: { port: 80, path: '/' } },
  { url: 'https://127.0.0.1/a?b#c', address: { port: 443, path: '/a?b#c' } },
  { url: 'http://localhost:3000?x=1', address: { port: 3000, path: '/?x=1' } },
  { url: 'http://localhost.example.com/', address: null },
  { url: 'http://localhost:3000@example.com/', address: null },
  { url: 'localhost:3000', address: null },
])('reads port and path of $url', ({ url, address }) => {
  expect(parseLocalPreviewAddress(url)).toEqual(address);
});

it('keeps every page of a development server on the same host', () => {
  expect(localPreviewUrl(3000, '//evil.example/b')).toBe('http://localhost:3000/evil.example/b');
  expect(directLocalPreviewUrl('http://0.0.0.0:3000/x')).toBe('http://127.0.0.1:3000/x');
  expect(directLocalPreviewUrl('http://example.com/')).toBeNull();
});

it.each([
  { url: 'http://localhost:3000/', page: 'http://localhost:4000', isOther: true },
  { url: 'HTTP://localhost:4000/x', page: 'http://localhost:4000', isOther: false },
  { url: 'https://example.com', page: 'null', isOther: true },
  { url: 'https:///example.com', page: 'null', isOther: false },
  { url: '/settings', page: 'http://localhost:4000', isOther: false },
])('$url on a page of $page is another origin: $isOther', ({ url, page, isOther }) => {
  expect(isOtherOriginUrl(url, page)).toBe(isOther);
});
