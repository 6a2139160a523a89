/**
 * Makes the fixed conflicts that the folder script hands out. Each side of a file becomes a record
 * of the same shape, with text, without text for a picture, or marked as missing. Ids follow the
 * position in the list, from `conflict_1` to `conflict_5`, so a new entry in the middle renumbers
 * those after it.
 */
const lines = (...all: string[]) => `${all.join('\n')}\n`;

const CART = [
  "import { products } from './products.js';",
  '',
  'export function total(items) {',
  '  const sum = items.reduce((all, { id, count }) => all + products.get(id).price * count, 0);',
];

const side = (text: string) => ({
  ...{ exists: true, is_binary: false, size: text.length, truncated: false, text },
});
const MISSING = { exists: false, is_binary: false, size: 0, truncated: false, text: null };
const picture = (size: number) => ({ ...MISSING, exists: true, is_binary: true, size });

/** Of a long file, the first 200 KB are compared. */
function longList(price: number) {
  // Before the cut, the two sides differ only in row 40, which holds `price` where the pattern
  // would give 100 + 40 % 37 = 103. The rows come to about 265,000 characters, so cutting at
  // 204,800 does drop text.
  const text = Array.from(
    { length: 12_000 },
    (_, index) => `tea-${index},${index === 40 ? price : 100 + (index % 37)},in stock`,
  ).join('\n');
  return { ...side(text.slice(0, 200 * 1024)), size: 300 * 1024, truncated: true };
}

/** Files that have changed here and in the cloud: one of each kind. */
export const CONFLICTS = [
  {
    path: 'src/cart.js',
    local: side(lines(...CART, '  return sum >= 20000 ? sum - 2000 : sum;', '}')),
    cloud: side(lines(...CART, '  return sum > 30000 ? sum * 0.9 : sum;', '}')),
  },
  { path: 'images/teapot.jpg', local: picture(184_320), cloud: picture(201_728) },
  { path: 'docs/opening-hours.md', local: MISSING, cloud: side('# Open from 10 to 18\n') },
  { path: 'data/prices.csv', local: longList(95), cloud: longList(110) },
  { path: 'notes/suppliers.md', isElsewhere: true },
].map((conflict, index) => ({ id: `conflict_${index + 1}`, ...conflict }));
