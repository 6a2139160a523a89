import { useLayoutEffect, type DependencyList, type RefObject } from 'react';
import { useLatest } from '../useLatest.ts';
import { choosePopoverSide, type Edges, type Side, type SideChoice } from './placement.ts';

export interface AutoPlaceOptions {
  /** What the box belongs to; its parent element by default. */
  anchor?: () => Edges | null | undefined;
  /** By default the side where the style sheet has put the box. */
  prefer?: Side;
  gap?: number;
  margin?: number;
  /** Writes the position even when the box stays on its preferred side. */
  always?: boolean;
}

/** Keeps a box that its style sheet positions above or below its anchor inside the window. */
export function autoPlace(
  box: HTMLElement,
  { anchor: anchorOf, prefer, gap = 8, margin, always = false }: AutoPlaceOptions = {},
): SideChoice | undefined {
  Object.assign(box.style, { top: '', bottom: '', maxHeight: '', overflowY: '' });
  const anchor = anchorOf ? anchorOf() : box.parentElement?.getBoundingClientRect();
  if (!anchor) return undefined;

  const wished = prefer ?? sideOf(box, anchor);
  const choice = choosePopoverSide({
    viewportHeight: innerHeight,
    anchor,
    height: Math.max(box.offsetHeight, box.scrollHeight),
    prefer: wished,
    gap,
    margin,
  });
  if (choice.maxHeight !== undefined) {
    Object.assign(box.style, { maxHeight: `${choice.maxHeight}px`, overflowY: 'auto' });
  }
  if (always || choice.side !== wished) {
    const reference = referenceOf(box);
    Object.assign(
      box.style,
      choice.side === 'down'
        ? { top: `${anchor.bottom + gap - reference.top}px`, bottom: 'auto' }
        : { top: 'auto', bottom: `${reference.bottom - (anchor.top - gap)}px` },
    );
  }
  box.dataset.side = choice.side;
  return choice;
}

export interface UseAutoPlaceOptions extends AutoPlaceOptions {
  enabled?: boolean;
  /** Values that change the box's size or place. */
  deps?: DependencyList;
}

/** Places the box after each layout, and again when the window changes or anything scrolls. */
export function useAutoPlace(
  box: RefObject<HTMLElement | null>,
  { enabled = true, deps = [], ...options }: UseAutoPlaceOptions = {},
): void {
  const latest = useLatest(options);

  useLayoutEffect(() => {
    if (!enabled) return undefined;
    const place = () => {
      if (box.current) autoPlace(box.current, latest.current);
    };
    const placeByScroll = ({ target }: Event) => {
      // Measuring a box that scrolls would send it back to its start.
      if (!box.current?.contains(target as Node)) place();
    };
    place();
    window.addEventListener('resize', place);
    window.addEventListener('scroll', placeByScroll, { capture: true, passive: true });
    return () => {
      window.removeEventListener('resize', place);
      window.removeEventListener('scroll', placeByScroll, { capture: true });
    };
    // oxlint-disable-next-line react/exhaustive-deps -- the caller knows what moves its box
  }, [box, enabled, latest, ...deps]);
}

function sideOf(box: HTMLElement, anchor: Edges): Side {
  const { top, bottom } = box.getBoundingClientRect();
  return top + bottom < anchor.top + anchor.bottom ? 'up' : 'down';
}

/** What `top` and `bottom` of the box are measured from. */
function referenceOf(box: HTMLElement): Pick<Edges, 'top' | 'bottom'> {
  const isFixed = getComputedStyle(box).position === 'fixed';
  return (!isFixed && box.offsetParent?.getBoundingClientRect()) || { top: 0, bottom: innerHeight };
}
