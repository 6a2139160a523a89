/*
 * Runs the whole Markdown pipeline on two kinds of input: repeated marks that are costly to parse,
 * for which the measured growth must stay under a bound, and a long but ordinary list of changes,
 * which must still be read as Markdown.
 */
import { expect, it } from 'vitest';
import { growth } from '#testing/cpuTime.ts';
import { buildMarkdownTree } from './buildMarkdownTree.ts';

// Each of them would hold up the page for several seconds.
it.each<[string, (count: number) => string]>([
  ['open comments', (count) => 'a ' + '<!--a '.repeat(count)],
  ['open instructions', (count) => 'a ' + '<?'.repeat(3 * count)],
  ['open character data', (count) => 'a ' + '<![CDATA['.repeat(count)],
  ['underlined headings', (count) => 'a\n=\n'.repeat(count)],
  ['lines behind a bracket', (count) => 'a [ ' + 'a b c\n'.repeat(count)],
  ['words behind brackets', (count) => '!['.repeat(2 * count) + '](a)'.repeat(2 * count)],
])('reads thousands of %s at once', (_, text) => {
  expect(growth((count) => buildMarkdownTree(text(count)), 4_000)).toBeLessThan(25);
});

it('reads the headings of a long list of changes', () => {
  // These 300 underlines stay below the 1,000 that `isTooCostly` allows. Beyond that, the text
  // would become one plain paragraph without any `h2`.
  const tree = buildMarkdownTree('1.0\n---\n\n- Fixed\n\n'.repeat(300));
  const headings = tree.children.filter((node) => 'tagName' in node && node.tagName === 'h2');
  expect(headings).toHaveLength(300);
});
