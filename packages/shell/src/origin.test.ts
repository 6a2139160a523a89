import { expect, it } from 'vitest';
import { toAppUrl, toPageUrl } from './origin.ts';

it.each([
  ['app://bundle/index.html#/a', 'https://bundle.invalid/index.html#/a'],
  ['app://bundle', 'https://bundle.invalid'],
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
