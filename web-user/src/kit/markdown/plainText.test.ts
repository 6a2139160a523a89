/*
 * Pins what `plainTextOf` makes of whole Markdown strings: the line breaks between blocks, the
 * tabs between cells, the folding of spaces and the decoding of entities.
 */
import { expect, it } from 'vitest';
import { collectRefs } from './engine/refs.ts';
import { plainTextOf } from './plainText.ts';

it.each([
  ['# Title\n\nText\n\n- one\n- two\n  - three', 'Title\n\nText\n\none\ntwo\nthree'],
  ['- [x] done\n\n- [ ] open', 'done\n\nopen'],
  ['| a | b |\n| - | - |\n| **1** | 2 |', 'a\tb\n1\t2'],
  ['soft\nbreak, hard  \nbreak<br>and\\\nmore', 'soft break, hard\nbreak\nand\nmore'],
  ['*a* ~~b~~ `c  d` [e](https://x.example) ![f *g* &amp; h](i) ![](j)', 'a b c d e f g & h 图片'],
  ['text\n```js\na  b\n\n  c\n```\nmore', 'text\n\na  b\n\n  c\n\nmore'],
  ['> quote\n>\n> more\n\n---\n\nend', 'quote\n\nmore\n\nend'],
  ['<div>a<br>b &amp; c</div>\n\nList<String> <!-- no -->', 'a\nb & c\n\nList<String>'],
  ['', ''],
])('reads %j as %j', (markdown, text) => {
  expect(plainTextOf(markdown)).toBe(text);
});

it('numbers footnotes as the answer does', () => {
  // Only `x` has a definition, so it becomes 1 both in the text and before its note, while `[^y]`
  // stays as written.
  const markdown = 'One[^x], none[^y]\n\n[^x]: A note';
  expect(plainTextOf(markdown, collectRefs(markdown))).toBe('One1, none[^y]\n\n1 A note');
});
