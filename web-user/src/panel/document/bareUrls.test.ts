/*
 * Checks where a bare URL ends when text follows it without a blank, one row for each kind of
 * address and ending.
 */
import { expect, it } from 'vitest';
import { splitLinkTail } from './bareUrls.ts';

// A local address ends at its first wide character, while `文档` stays in an outside path because it
// follows `/`. `plain.` keeps its dot, since nothing wide cuts it.
it.each([
  ['http://localhost:3000/app，然后', 'http://localhost:3000/app'],
  ['http://localhost:3000/应用', 'http://localhost:3000/'],
  ['192.168.1.2/应用', '192.168.1.2/'],
  ['https://a.example/文档/开始。然后', 'https://a.example/文档/开始'],
  ['https://a.example/docs文档', 'https://a.example/docs'],
  ['https://a.example中文', 'https://a.example'],
  ['https://a.example/q=ドキュメント', 'https://a.example/q=ドキュメント'],
  ['https://a.example/한국어', 'https://a.example/한국어'],
  ['https://a.example/x_(y)）。', 'https://a.example/x_(y)'],
  ['https://a.example/x).**”他说', 'https://a.example/x'],
  ['https://a.example/plain.', 'https://a.example/plain.'],
])('ends the URL of %s', (text, url) => {
  expect(splitLinkTail(text)).toEqual([url, text.slice(url.length)]);
});
