import { deepEqual, sameElements } from '@qd/core/deepEqual.ts';

/**
 * The new list with every record that hasn't changed as the same object as before; the old list when
 * none has. Rows that compare their records then have nothing to draw.
 */
export function reuseRecords<Item extends object>(
  held: readonly Item[],
  loaded: readonly Item[],
  idOf: (item: Item) => string,
): readonly Item[] {
  const heldById = new Map(held.map((item) => [idOf(item), item]));
  const items = loaded.map((item) => {
    const known = heldById.get(idOf(item));
    return known && deepEqual(known, item) ? known : item;
  });
  return sameElements(held, items) ? held : items;
}
