import { expect, it } from 'vitest';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { buildMarkdownTree } from './buildMarkdownTree.ts';

// Each of them would hold up the page for several seconds.
it.each([
  ['open comments', 'a ' + '<!--a '.repeat(4_000)],
  ['open instructions', 'a ' + '<?'.repeat(12_000)],
  ['open character data', 'a ' + '<![CDATA['.repeat(4_000)],
  ['underlined headings', 'a\n=\n'.repeat(4_000)],
  ['words behind brackets', '!['.repeat(8_000) + '](a)'.repeat(8_000)],
])('reads thousands of %s at once', (_, text) => {
  expect(cpuTimeMs(() => buildMarkdownTree(text))).toBeLessThan(2_000);
});

it('reads the headings of a long list of changes', () => {
  const tree = buildMarkdownTree('1.0\n---\n\n- Fixed\n\n'.repeat(300));
  const headings = tree.children.filter((node) => 'tagName' in node && node.tagName === 'h2');
  expect(headings).toHaveLength(300);
});
