import { useEffect, useMemo, useRef, useState, type RefObject } from 'react';

const FIRST_MS = 520;
/** From card to card. */
const NEXT_MS = 120;
const LEAVE_MS = 140;

/** A row whose title the pointer rests on. */
export interface HoveredRow {
  id: string;
  title: HTMLElement;
}

export interface HoverOptions {
  /** The list whose rows have cards. */
  list: RefObject<HTMLElement | null>;
  /** Something else has the user's attention. */
  isBlocked: boolean;
}

/**
 * The row to show a card for, while the pointer is on its title or in the card.
 *
 *   title ── 520 ms ──→ card ── 120 ms on another title ──→ its card
 *                        └──── 140 ms on neither ──→ none
 */
export function useHoveredRow({ list, isBlocked }: HoverOptions) {
  const [shown, setShown] = useState<HoveredRow | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** What the pointer is on: a title, the card or neither. */
  const under = useRef<HTMLElement | 'card' | null>(null);

  const { wait, hide, leave } = useMemo(() => {
    const waitFor = (delayMs: number, then: () => void) => {
      clearTimeout(timer.current);
      timer.current = setTimeout(then, delayMs);
    };
    const hideNow = () => {
      clearTimeout(timer.current);
      setShown(null);
    };
    return {
      wait: waitFor,
      hide: hideNow,
      leave: () => {
        under.current = null;
        waitFor(LEAVE_MS, hideNow);
      },
    };
  }, []);

  useEffect(() => {
    const element = list.current;
    if (!element || isBlocked) return undefined;
    const titleOf = ({ target }: Event) =>
      target instanceof Element ? target.closest<HTMLElement>('[data-sid] > .sb-th') : null;

    function enter(event: PointerEvent): void {
      const title = titleOf(event);
      const id = title?.parentElement?.dataset.sid;
      if (!title || !id || event.pointerType === 'touch' || under.current === title) return;
      under.current = title;
      const isNext = document.querySelector('.sb-card') !== null;
      wait(isNext ? NEXT_MS : FIRST_MS, () => {
        if (under.current === title && title.isConnected && !isBusy()) {
          setShown({ id, title });
        }
      });
    }
    function exit(event: PointerEvent): void {
      const title = titleOf(event);
      if (title && !title.contains(event.relatedTarget as Node | null)) leave();
    }

    const stop = new AbortController();
    const { signal } = stop;
    // Not when a row comes under the resting pointer because another one has gone.
    element.addEventListener('pointermove', enter, { signal, passive: true });
    element.addEventListener('pointerout', exit, { signal });
    for (const type of ['pointerdown', 'wheel', 'dragstart']) {
      element.addEventListener(type, hide, { signal, passive: true });
    }
    window.addEventListener('resize', hide, { signal });
    return () => {
      stop.abort();
      under.current = null;
      hide();
    };
  }, [list, isBlocked, wait, hide, leave]);

  const card = useMemo(
    () => ({
      onPointerEnter() {
        under.current = 'card';
        clearTimeout(timer.current);
      },
      onPointerLeave: leave,
    }),
    [leave],
  );
  return { shown, hide, card };
}

/** Something is dragged, or a menu is open. */
function isBusy(): boolean {
  return document.querySelector('.mv-drag, [role="menu"]') !== null;
}
