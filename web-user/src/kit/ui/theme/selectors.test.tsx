import { expect, it } from 'vitest';

const files = import.meta.glob<string>('../../../**/*.css', {
  query: '?raw',
  import: 'default',
  eager: true,
});
const sheets = Object.entries(files).map(
  ([file, css]) => [file, css.replace(/\/\*.*?\*\//gs, '')] as const,
);

/** `h1 + *`, and what fits any last or first element unless it stands below a name: `.a + :last-child`. */
const BEHIND_ANOTHER =
  /[^{},;]*[+~]\s*\*\s*[,{]|(?<=^|[{},;])\s*[^\s{},;>()]+\s*[+~]\s*:[^{},;]*[,{]/g;

/**
 * With one such rule in the page, the browser styles all neighbours of each new element anew, with all
 * that is in them: in a transcript that scrolls, every row.
 */
it('no rule is for just any element behind another', () => {
  expect(sheets.join('').length).toBeGreaterThan(100_000);
  const found = sheets.flatMap(([file, css]) =>
    Array.from(css.matchAll(BEHIND_ANOTHER), ([rule]) => [file, rule.trim()]),
  );
  expect(found).toEqual([]);
});

/** `.menu` alone or in a state. With `:has`, a feature only tells it what to do around its own part. */
const OWN_RULE = /^\.[\w-]+(?=$|[:[](?!has\()\S*$)/;
const COMMA = /,(?![^()]*\))/;
/** Sheets that are there to change what others have drawn. */
const RESTYLING = /\/(popover\/float|forcedColors)\.css$|\/onboarding\/steps\//;

/** A sheet holds for the whole page once it is loaded, so the second feature would change the first. */
it('no class has a rule of its own in two sheets', () => {
  const homes = new Map<string, Set<string>>();
  for (const [file, css] of sheets.filter(([name]) => !RESTYLING.test(name))) {
    const selectors = Array.from(css.matchAll(/[^{};]+(?=\{)/g), ([list]) =>
      list.split(COMMA),
    ).flat();
    for (const selector of selectors) {
      const name = OWN_RULE.exec(selector.trim())?.[0];
      if (name) homes.set(name, (homes.get(name) ?? new Set()).add(file));
    }
  }
  expect(homes.size).toBeGreaterThan(500);
  expect([...homes].filter(([, { size }]) => size > 1)).toEqual([]);
});
