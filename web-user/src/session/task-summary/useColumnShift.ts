import { useLayoutEffect, useRef, type RefObject } from 'react';
import { slideFrom } from '#kit/ui/index.ts';

// In pixels, as the style sheets have them.
const COLUMN = 760;
const CARD = 304;
const CARD_MARGIN = 24;
/** Between the column's text and the card. */
const GAP = 32;
/** What the chat's map needs at the column's other side, so as not to lie over the lines. */
const MAP = 30;

/** What stands in the column and moves with it. */
const COLUMN_PARTS = '.tl-sizer, .dock';

/** Whether the card can stand beside the chat's lines, not over them. */
export function hasRoomBeside(card: HTMLElement | null): boolean {
  const page = card?.closest<HTMLElement>('.page-main');
  return !page || page.clientWidth > COLUMN;
}

/**
 * Moves the chat's column aside for the card. Where it can't move far enough, its lines get shorter, and
 * in a page as narrow as the column the card lies over them.
 */
export function useColumnShift(card: RefObject<HTMLElement | null>, isTaking: boolean): void {
  const lastShift = useRef(0);

  useLayoutEffect(() => {
    const page = card.current?.closest<HTMLElement>('.page-main');
    if (!page) return undefined;

    const apply = () => {
      const { clientWidth: width } = page;
      const side = (width - Math.min(COLUMN, width)) / 2;
      const wanted = CARD + CARD_MARGIN + GAP - side;
      // With next to no room left beside it, the column goes all the way: its text then stands below the title.
      const needed = side - wanted < MAP ? side : Math.max(0, wanted);
      const shift = isTaking ? needed : 0;
      // The column moves to the left, so it comes from the right.
      const moved = shift - lastShift.current;
      lastShift.current = shift;

      page.toggleAttribute('data-ts-shift', shift > 0);
      page.toggleAttribute('data-ts-flush', shift > 0 && side - shift < MAP);
      page.style.setProperty('--ts-shift', `${shift}px`);
      page.style.setProperty('--ts-cover', `${Math.max(0, wanted - shift)}px`);
      return moved;
    };

    const moved = apply();
    for (const part of page.querySelectorAll(COLUMN_PARTS)) {
      slideFrom(part, { x: moved, time: '--tv-duration-slow' });
    }
    const observer = new ResizeObserver(() => void apply());
    observer.observe(page);
    return () => {
      observer.disconnect();
      page.removeAttribute('data-ts-shift');
      page.removeAttribute('data-ts-flush');
    };
  }, [card, isTaking]);
}
