import { useEffect, useMemo, useRef, type MouseEvent, type TouchEvent } from 'react';
import { isWideLayout } from '../media.ts';
import { useLatest } from '../useLatest.ts';

const PRESS_MS = 500;
/** A finger that moves further scrolls. */
const SLIP_PX = 10;

export interface LongPress {
  element: HTMLElement;
  x: number;
  y: number;
}

/**
 * Hears of long presses on phones, where they open the menu that a right click opens elsewhere. The
 * returned handlers belong on the pressed element.
 */
export function useLongPress(onLongPress: (press: LongPress) => void) {
  const latest = useLatest(onLongPress);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const start = useRef<LongPress>(undefined);
  /** The finger is still down, or its click is still to come. */
  const isLong = useRef(false);

  useEffect(() => () => clearTimeout(timer.current), []);

  return useMemo(() => {
    const cancel = () => clearTimeout(timer.current);
    return {
      onTouchStart({ currentTarget, touches }: TouchEvent<HTMLElement>): void {
        cancel();
        isLong.current = false;
        const touch = touches[0];
        if (isWideLayout() || touches.length !== 1 || !touch) return;
        const press = { element: currentTarget, x: touch.clientX, y: touch.clientY };
        start.current = press;
        timer.current = setTimeout(() => {
          isLong.current = true;
          latest.current(press);
        }, PRESS_MS);
      },
      onTouchMove({ touches }: TouchEvent): void {
        const { x, y } = start.current ?? { x: 0, y: 0 };
        const hasSlipped = Array.from(touches).some(
          ({ clientX, clientY }) =>
            Math.max(Math.abs(clientX - x), Math.abs(clientY - y)) > SLIP_PX,
        );
        if (hasSlipped) cancel();
      },
      onTouchEnd(event: TouchEvent): void {
        cancel();
        if (isLong.current) event.preventDefault();
      },
      onTouchCancel: cancel,
      onClickCapture(event: MouseEvent): void {
        if (!isLong.current) return;
        isLong.current = false;
        event.preventDefault();
        event.stopPropagation();
      },
      /** The system's own menu would cover the one that opens. */
      onContextMenu(event: MouseEvent): void {
        if (!isWideLayout()) event.preventDefault();
      },
    };
  }, [latest]);
}
