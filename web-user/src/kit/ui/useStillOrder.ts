import { useLayoutEffect, useMemo, useState, type RefObject } from 'react';

const LEAVING = ['pointerleave', 'focusout'] as const;

/**
 * What a list shows, in an order that stays as it is while the user is in the list, by pointer, finger or
 * key: what is about to be pressed doesn't change places with another one. `idOf` is the same each time.
 */
export function useStillOrder<Item>(
  items: readonly Item[],
  idOf: (item: Item) => string,
  list: RefObject<HTMLElement | null>,
): readonly Item[] {
  const [order, setOrder] = useState(items);
  useLayoutEffect(() => {
    const element = list.current;
    if (order === items) return undefined;
    const look = () => {
      if (!element?.matches(':hover, :focus-within')) setOrder(items);
    };
    look();
    const lookLater = () => setTimeout(look, 0);
    for (const type of LEAVING) element?.addEventListener(type, lookLater);
    return () => {
      for (const type of LEAVING) element?.removeEventListener(type, lookLater);
    };
  }, [order, items, list]);
  return useMemo(() => inOrder(order, items, idOf), [order, items, idOf]);
}

/** New ones stand at their own places. */
function inOrder<Item>(
  order: readonly Item[],
  items: readonly Item[],
  idOf: (item: Item) => string,
): readonly Item[] {
  if (order === items) return items;
  const byId = new Map(items.map((item) => [idOf(item), item]));
  const held = order.map(idOf).filter((id) => byId.has(id));
  const isHeld = new Set(held);
  const next = held.values();
  return items.map((item) => (isHeld.has(idOf(item)) ? byId.get(next.next().value!)! : item));
}
