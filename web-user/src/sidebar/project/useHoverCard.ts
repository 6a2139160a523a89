import { useEffect, useMemo, useRef, useState, type PointerEvent } from 'react';
import { isWideLayout } from '#kit/ui/media.ts';
import { useLatest } from '#kit/ui/index.ts';

const SHOW_MS = 500;
/** Time for the pointer to get from the row to its card. */
const HIDE_MS = 140;

/** A card that shows while the pointer rests on a row, or on the card itself. */
export function useHoverCard({ isBlocked, onShow }: { isBlocked: boolean; onShow: () => void }) {
  const [isShown, setShown] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isWaiting = useRef(false);
  const latest = useLatest({ isShown, isBlocked, onShow });
  useEffect(() => () => clearTimeout(timer.current), []);

  const handlers = useMemo(() => {
    const mayShow = () => !latest.current.isBlocked && !document.querySelector('[role="menu"]');
    function stopTimer(): void {
      clearTimeout(timer.current);
      isWaiting.current = false;
    }
    function move({ pointerType }: PointerEvent): void {
      if (isWaiting.current) return;
      stopTimer();
      if (latest.current.isShown || pointerType === 'touch' || !isWideLayout()) return;
      isWaiting.current = true;
      timer.current = setTimeout(() => {
        isWaiting.current = false;
        if (!mayShow()) return;
        setShown(true);
        latest.current.onShow();
      }, SHOW_MS);
    }
    function leave(): void {
      stopTimer();
      if (latest.current.isShown) timer.current = setTimeout(() => setShown(false), HIDE_MS);
    }
    function hide(): void {
      stopTimer();
      setShown(false);
    }
    // Not when it enters: rows also slide under a pointer that rests.
    return { hide, hover: { onPointerMove: move, onPointerLeave: leave } };
  }, [latest]);

  return { isShown: isShown && !isBlocked, ...handlers };
}
