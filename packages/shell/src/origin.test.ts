import { expect, it } from 'vitest';
import { isSameOrigin, originOf, toAppUrl, toPageUrl } from './origin.ts';

it.each([
  ['app://bundle/index.html#/a', 'https://bundle.invalid/index.html#/a'],
  ['app://bundle', 'https://bundle.invalid'],
  ['blob:app://bundle/1b9d', 'blob:https://bundle.invalid/1b9d'],
])('translates %s both ways', (appUrl, pageUrl) => {
  expect(toPageUrl(appUrl)).toBe(pageUrl);
  expect(toAppUrl(pageUrl)).toBe(appUrl);
});

it.each(['https://bundle.invalid.evil.test/', 'https://bundle.invalid:8443/', 'about:blank'])(
  'leaves %s alone',
  (url) => {
    expect(toAppUrl(url)).toBe(url);
  },
);

it.each([
  ['app://Bundle/index.html', 'app://bundle'],
  ['blob:app://bundle/1b9d', 'app://bundle'],
  ['app:bundle', 'null'],
  ['https://a.test:443/x', 'https://a.test'],
  ['data:text/html,', 'null'],
  ['no address', 'null'],
])('the origin of %s is %s', (url, origin) => {
  expect(originOf(url)).toBe(origin);
});

it('never takes two opaque origins for the same', () => {
  expect(isSameOrigin('null', 'null')).toBe(false);
  expect(isSameOrigin('app://bundle', 'app://bundle')).toBe(true);
});
