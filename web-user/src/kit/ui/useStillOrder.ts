import { useLayoutEffect, useMemo, useState, type RefObject } from 'react';

/**
 * The order in which a list shows what it holds. It stays as it is while the user is in the list, by
 * pointer, finger or key: what is about to be pressed doesn't change places with another one.
 */
export function useStillOrder(
  ids: readonly string[],
  list: RefObject<HTMLElement | null>,
): readonly string[] {
  const [order, setOrder] = useState(ids);
  useLayoutEffect(() => {
    const element = list.current;
    if (order === ids) return undefined;
    const look = () => {
      if (!element?.matches(':hover, :focus-within')) setOrder(ids);
    };
    look();
    const lookLater = () => setTimeout(look, 0);
    for (const type of LEAVING) element?.addEventListener(type, lookLater);
    return () => {
      for (const type of LEAVING) element?.removeEventListener(type, lookLater);
    };
  }, [order, ids, list]);
  return useMemo(() => inOrder(order, ids), [order, ids]);
}

const LEAVING = ['pointerleave', 'focusout'] as const;

/** New ones stand at their own places. */
function inOrder(order: readonly string[], ids: readonly string[]): readonly string[] {
  if (order === ids) return ids;
  const left = new Set(ids);
  const known = order.filter((id) => left.has(id));
  const isKnown = new Set(known);
  const next = known.values();
  return ids.map((id) => (isKnown.has(id) ? next.next().value! : id));
}
