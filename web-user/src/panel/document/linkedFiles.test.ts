/*
 * Checks how an address in a document becomes a project path: relative to the document's folder,
 * stopping at the project root, without fragment or closing slash.
 */
import { expect, it } from 'vitest';
import { linkedPath } from './linkedFiles.ts';

// `100%.md` is no valid escape, so it comes back undecoded.
it.each([
  ['README.md', 'docs/setup.md#start', 'docs/setup.md'],
  ['docs/a.md', './b.md', 'docs/b.md'],
  ['docs/a.md', '../src/', 'src'],
  ['docs/a.md', '/LICENSE', 'LICENSE'],
  ['docs/a.md', '../../../../etc/passwd', 'etc/passwd'],
  ['什么?/100%.md', '图%201.png', '什么?/图 1.png'],
  ['a.md', '100%.md', '100%.md'],
])('%s means by %s the file %s', (documentPath, address, path) => {
  expect(linkedPath(documentPath, address)).toBe(path);
});
