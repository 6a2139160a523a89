import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { Icon } from '#kit/ui/index.ts';
import type { ChatDrag, SplitController } from './splitContext.ts';

/** Where the pointer holds what is dragged, in pixels. */
const HOLD_AT = 16;

interface HeldDrag extends ChatDrag {
  /** The page on which it began. */
  path: string;
}

/** The chat that is being dragged, and the picture of it at the pointer, to be drawn somewhere. */
export function useChatDrag(
  path: string,
): Pick<SplitController, 'drag' | 'startDrag' | 'endDrag'> & { image: ReactNode } {
  const [held, setHeld] = useState<HeldDrag | null>(null);
  const image = useRef<HTMLSpanElement>(null);
  const title = useRef<HTMLSpanElement>(null);

  const startDrag = useCallback<SplitController['startDrag']>(
    ({ dataTransfer }, id, shownTitle) => {
      if (dataTransfer) {
        dataTransfer.effectAllowed = 'move';
        dataTransfer.setData('text/plain', id);
        dataTransfer.setData('application/x-qd-session', id);
        // The browser takes its picture now, before anything is drawn anew.
        if (title.current) title.current.textContent = shownTitle;
        if (image.current) dataTransfer.setDragImage(image.current, HOLD_AT, HOLD_AT);
      }
      // A page that changes within the event makes the browser give up the drag.
      setTimeout(() => setHeld({ id, title: shownTitle, path }));
    },
    [path],
  );
  const endDrag = useCallback(() => void setTimeout(() => setHeld(null)), []);

  const isDragging = held !== null;
  useEffect(() => {
    if (!isDragging) return undefined;
    const stop = () => setHeld(null);
    const listeners = new AbortController();
    const { signal } = listeners;
    for (const name of ['dragend', 'pointercancel']) {
      window.addEventListener(name, stop, { capture: true, signal });
    }
    for (const name of ['blur', 'resize']) window.addEventListener(name, stop, { signal });
    // What takes the drop still needs to know what it was.
    window.addEventListener('drop', endDrag, { signal });
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && stop(), {
      capture: true,
      signal,
    });
    return () => listeners.abort();
  }, [isDragging, endDrag]);

  return {
    drag: held?.path === path ? held : null,
    startDrag,
    endDrag,
    image: (
      <span ref={image} className="pg-drag" aria-hidden>
        <Icon name="chat" size={14} />
        <span ref={title} />
      </span>
    ),
  };
}
