export interface PointerPress extends Pick<PointerEvent, 'clientX' | 'pointerId'> {
  /** What was pressed; keeps the pointer while it is down. */
  currentTarget: Element;
}

export interface PointerDragHandlers {
  /** Takes the newest place, at most once per frame. */
  onMove: (x: number) => void;
  /** Takes the last place; null when the drag was cancelled or never went anywhere. */
  onEnd: (x: number | null) => void;
}

/**
 * Follows a pressed pointer until it is let go, also across frames and views that lie over the page.
 * Returns the cancelling.
 */
export function followPointer(press: PointerPress, handlers: PointerDragHandlers): () => void {
  capturePointer(press);
  const listening = new AbortController();
  let x = press.clientX;
  let hasMoved = false;
  let frame: number | undefined;

  function end(isDropped: boolean): void {
    listening.abort();
    if (frame !== undefined) cancelAnimationFrame(frame);
    handlers.onEnd(isDropped && hasMoved ? x : null);
  }

  function follow({ clientX, buttons, type }: PointerEvent): void {
    hasMoved ||= clientX !== x;
    x = clientX;
    // Without a pressed button it was let go outside the window.
    if (type === 'pointerup' || buttons === 0) {
      end(true);
      return;
    }
    frame ??= requestAnimationFrame(() => {
      frame = undefined;
      handlers.onMove(x);
    });
  }

  function listen(
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    run: (event: PointerEvent) => void,
  ) {
    const ownRun = (event: PointerEvent) => event.pointerId === press.pointerId && run(event);
    window.addEventListener(type, ownRun, { signal: listening.signal });
  }
  listen('pointermove', follow);
  listen('pointerup', follow);
  listen('pointercancel', () => end(false));
  return () => end(false);
}

function capturePointer({ currentTarget, pointerId }: PointerPress): void {
  try {
    currentTarget.setPointerCapture(pointerId);
  } catch {
    // It has been let go already. The drag ends with the next event.
  }
}
