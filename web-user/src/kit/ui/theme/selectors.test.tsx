import { expect, it } from 'vitest';

const sheets = import.meta.glob<string>('../../../**/*.css', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/** `h1 + *`, and what fits any last or first element unless it stands below a name: `.a + :last-child`. */
const BEHIND_ANOTHER =
  /[^{},;]*[+~]\s*\*\s*[,{]|(?<=^|[{},;])\s*[^\s{},;>()]+\s*[+~]\s*:[^{},;]*[,{]/g;

/**
 * With one such rule in the page, the browser styles all neighbours of each new element anew, with all
 * that is in them: in a transcript that scrolls, every row.
 */
it('no rule is for just any element behind another', () => {
  expect(Object.values(sheets).join('').length).toBeGreaterThan(100_000);
  const found = Object.entries(sheets).flatMap(([file, css]) => {
    const rules = css.replace(/\/\*.*?\*\//gs, '');
    return Array.from(rules.matchAll(BEHIND_ANOTHER), ([rule]) => [file, rule.trim()]);
  });
  expect(found).toEqual([]);
});
