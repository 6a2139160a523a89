import { useEffect, type RefObject } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import { isWideLayout } from '#kit/ui/media.ts';

/** A closed drawer is pulled in from the edge of the window. */
const EDGE_PX = 24;
/** A finger that has moved so far has chosen its direction. */
const SLIP_PX = 8;
/** Of the drawer's width; further, and it goes on by itself. */
const ENOUGH = 0.3;

interface Swipe {
  x: number;
  y: number;
  wasOpen: boolean;
  width: number;
  /** How far the finger has gone to the right, once it goes sideways. */
  dx?: number;
}

/** Opens and closes the sidebar of a narrow window by finger. The drawer follows it. */
export function useDrawerSwipe(
  drawer: RefObject<HTMLElement | null>,
  isOpen: boolean,
  setOpen: (isOpen: boolean) => void,
): void {
  const latest = useLatest({ isOpen, setOpen });

  useEffect(() => {
    let swipe: Swipe | undefined;

    function begin({ touches, target }: TouchEvent): void {
      letGo();
      const touch = touches[0];
      const side = drawer.current;
      if (isWideLayout() || touches.length !== 1 || !touch || !side) return;
      if (document.querySelector('dialog[open], [role="menu"]')) return;
      const { isOpen: wasOpen } = latest.current;
      const { clientX: x, clientY: y } = touch;
      const isOnDrawer = target instanceof Element && target.closest('.nr-side, .nr-scrim');
      if (wasOpen ? isOnDrawer : x <= EDGE_PX) swipe = { x, y, wasOpen, width: side.offsetWidth };
    }

    function move({ touches }: TouchEvent): void {
      const touch = touches[0];
      const side = drawer.current;
      if (!swipe || !touch || !side) return;
      const [dx, dy] = [touch.clientX - swipe.x, touch.clientY - swipe.y];
      if (swipe.dx === undefined) {
        if (Math.max(Math.abs(dx), Math.abs(dy)) <= SLIP_PX) return;
        if (Math.abs(dy) > Math.abs(dx)) {
          swipe = undefined;
          return;
        }
      }
      swipe.dx = dx;
      const offset = Math.min(0, swipe.wasOpen ? dx : dx - swipe.width);
      Object.assign(side.style, {
        transition: 'none',
        translate: `${offset}px`,
        visibility: 'visible',
      });
    }

    function end(): void {
      const { dx, wasOpen, width } = swipe ?? {};
      letGo();
      if (dx === undefined || width === undefined) return;
      latest.current.setOpen(dx > (wasOpen ? -ENOUGH : ENOUGH) * width);
    }

    function letGo(): void {
      if (swipe?.dx !== undefined && drawer.current) {
        Object.assign(drawer.current.style, { transition: '', translate: '', visibility: '' });
      }
      swipe = undefined;
    }

    document.addEventListener('touchstart', begin, { passive: true });
    document.addEventListener('touchmove', move, { passive: true });
    document.addEventListener('touchend', end);
    document.addEventListener('touchcancel', end);
    return () => {
      letGo();
      document.removeEventListener('touchstart', begin);
      document.removeEventListener('touchmove', move);
      document.removeEventListener('touchend', end);
      document.removeEventListener('touchcancel', end);
    };
  }, [drawer, latest]);
}
