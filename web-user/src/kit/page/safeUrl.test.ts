/*
 * Runs safeUrl over addresses it must hand back untouched, refuse with an empty text, or clean
 * first. Many of the refused ones hide their scheme or host: behind mixed case, control signs,
 * percent codes, backslashes or blanks.
 */
import { expect, it } from 'vitest';
import { safeUrl } from './safeUrl.ts';

it.each([
  'https://example.com/a?b=%E4%BD%A0#c',
  'HTTP://example.com/100%',
  'mailto:ann@example.com',
  'docs/read me.md',
  '/sessions/s1',
  '#part',
  '?page=2',
])('lets "%s" through unchanged', (url) => {
  expect(safeUrl(url)).toBe(url);
});

it.each([
  'javascript:alert(1)',
  'JaVaScRiPt:alert(1)',
  'java\tscript:alert(1)',
  'java\u200Bscript:alert(1)',
  'javascript%3Aalert(1)',
  // Trimming must not uncover what the test has not seen.
  '\u00A0javascript:alert(1)',
  '\u0001\u00A0\u0001javascript:alert(1)',
  'data:text/html,x',
  'file:///etc/passwd',
  '//evil.example',
  '\u3000//evil.example',
  '\\\\evil.example',
  '/\\evil.example',
  '/\n/evil.example',
  '%2F%2Fevil.example',
  'https://',
  ' \u200B ',
  undefined,
  { toString: () => 'https://example.com' },
])('refuses %j', (url) => {
  expect(safeUrl(url)).toBe('');
});

it('takes out line breaks and the blanks around', () => {
  expect(safeUrl(' \u0000https://exam\nple.com/a b\r\n\u00A0')).toBe('https://example.com/a b');
});

it('lets no link attach a file to a mail', () => {
  // Field names are decoded before the test, so %41ttachment falls as well, while the kept subject
  // stays encoded: a decoded %26 would split it in two.
  const url =
    'mailto:ann@example.com?subject=a%26b&attach=/etc/passwd&%41ttachment=~/.netrc&body=Hi';
  expect(safeUrl(url)).toBe('mailto:ann@example.com?subject=a%26b&body=Hi');
  // With no field left, the question mark goes too.
  expect(safeUrl('mailto:ann@example.com?attach=a')).toBe('mailto:ann@example.com');
});
