import { useLayoutEffect, useRef, type PointerEvent, type RefObject } from 'react';
import { showInTopLayer } from './topLayer.ts';

const CLOSE_PX = 60;

/** Dims the page. It closes by a whole click, so that the press reaches nothing beneath it. */
export function SheetScrim(props: { ref: RefObject<HTMLDivElement | null>; onClose: () => void }) {
  const { ref, onClose } = props;
  useLayoutEffect(() => {
    if (ref.current) showInTopLayer(ref.current);
  }, [ref]);
  return <div ref={ref} className="qd-sheet-scrim" onClick={onClose} />;
}

/** Pulls the sheet down and away. */
export function SheetGrip({ onClose }: { onClose: () => void }) {
  const startY = useRef<number | null>(null);

  function pull({ currentTarget, clientY }: PointerEvent): number {
    const way = startY.current === null ? 0 : Math.max(0, clientY - startY.current);
    const sheet = currentTarget.parentElement;
    if (sheet) sheet.style.translate = way === 0 ? '' : `0 ${way}px`;
    return way;
  }

  function letGo(event: PointerEvent): void {
    const isAway = pull(event) > CLOSE_PX;
    startY.current = null;
    if (isAway) onClose();
    else pull(event);
  }

  return (
    <div
      className="qd-sheet-grip"
      aria-hidden
      onPointerDown={(event) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        startY.current = event.clientY;
      }}
      onPointerMove={pull}
      onPointerUp={letGo}
      onPointerCancel={letGo}
    />
  );
}
