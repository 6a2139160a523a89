import { expect, it } from 'vitest';
import { isTrustedOrigin } from './trustedOrigin.ts';

const testUrl = 'http://localhost:5173/test.html';

it.each([
  { url: 'app://bundle/index.html#/new', isTrusted: true },
  { url: 'app://bundle/api/v1/sessions', isTrusted: false },
  { url: 'app://bundle', isTrusted: false },
  { url: 'app://bundle.evil.test/', isTrusted: false },
  { url: 'http://localhost:5173/other', isTrusted: false },
  { url: 'http://localhost:5173/other', testUrl, isTrusted: true },
  { url: 'http://localhost:5174/', testUrl, isTrusted: false },
  { url: 'data:text/html,hi', testUrl, isTrusted: false },
  { url: 'null/', testUrl, isTrusted: false },
])('$url is trusted: $isTrusted (test page: $testUrl)', ({ url, testUrl: page, isTrusted }) => {
  expect(isTrustedOrigin(url, page)).toBe(isTrusted);
});
