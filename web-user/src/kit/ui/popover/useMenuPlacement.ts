import { useLayoutEffect, type RefObject } from 'react';
import { useLatest } from '../useLatest.ts';
import {
  isWithin,
  placeInMiddle,
  placePopover,
  type Align,
  type Edges,
  type Side,
} from './placement.ts';
import { showInTopLayer } from './topLayer.ts';

export interface MenuPlacementOptions {
  at: { x: number; y: number } | undefined;
  side: Side;
  align: Align;
  gap: number;
  sameWidth: boolean;
  /** Its style sheet places it. */
  sheet: boolean;
  /** Stands in the middle of the window when its trigger is out of view. */
  isFree: boolean;
}

/** Puts an open menu beside its trigger or at a point, also when its content grows or shrinks. */
export function useMenuPlacement(
  menu: RefObject<HTMLElement | null>,
  anchor: RefObject<HTMLElement | null>,
  options: MenuPlacementOptions,
): void {
  const latest = useLatest(options);

  useLayoutEffect(() => {
    const box = menu.current;
    if (!box) return undefined;
    const place = () => placeMenu(box, anchor.current, latest.current);
    showInTopLayer(box);
    if (latest.current.sheet) return undefined;
    place();
    // Within the observer's own turn, a new size would call the observer again.
    const observer = new ResizeObserver(() => requestAnimationFrame(place));
    observer.observe(box);
    window.addEventListener('resize', place);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', place);
    };
  }, [menu, anchor, latest]);
}

/** As of an element that isn't drawn. */
const NOWHERE: Edges = { left: 0, right: 0, top: 0, bottom: 0 };

function placeMenu(
  box: HTMLElement,
  trigger: HTMLElement | null,
  { at, side, align, gap, sameWidth, isFree }: Omit<MenuPlacementOptions, 'sheet'>,
): void {
  const edges = at
    ? { left: at.x, right: at.x, top: at.y, bottom: at.y }
    : (trigger?.getBoundingClientRect() ?? (isFree ? NOWHERE : undefined));
  if (!edges) return;
  if (sameWidth && !at) box.style.width = `${edges.right - edges.left}px`;

  const size = {
    width: box.offsetWidth,
    // What it would take without a limit, its borders included.
    height: box.scrollHeight + box.offsetHeight - box.clientHeight,
  };
  const viewport = { width: innerWidth, height: innerHeight };
  const placement =
    isFree && !isWithin(edges, viewport)
      ? placeInMiddle(size, viewport)
      : placePopover({ anchor: edges, size, viewport, prefer: side, align, gap });
  Object.assign(box.style, {
    left: `${placement.left}px`,
    top: `${placement.top}px`,
    maxHeight: placement.maxHeight === undefined ? '' : `${placement.maxHeight}px`,
  });
  box.dataset.side = placement.side;
}
