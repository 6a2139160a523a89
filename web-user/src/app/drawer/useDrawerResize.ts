import {
  useEffect,
  useLayoutEffect,
  useReducer,
  useRef,
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
} from 'react';
import { useLatest } from '#kit/ui/index.ts';
import {
  createDrawerResizer,
  type DrawerResizeOptions,
  type DrawerResizer,
} from './drawerResizer.ts';

const KEY_STEP_PX = 20;

/**
 * Lets the user share the width of the host element between main column and drawer. The handle gets
 * `handleRef` and the event handlers, and takes the keyboard when it can be focused. `mirrorRef` is
 * for the drawer's part of the title bar.
 */
export function useDrawerResize(
  hostRef: RefObject<HTMLElement | null>,
  options: DrawerResizeOptions,
) {
  const { open, width, maximized } = options;
  const handleRef = useRef<HTMLDivElement>(null);
  const mirrorRef = useRef<HTMLDivElement>(null);
  const latest = useLatest(options);
  const resizer = useRef<DrawerResizer>(undefined);
  // The host stands around this component, so its ref is set only after the first effects. For a drawer
  // that is open by then, a second render comes before anything shows.
  const [renderCount, renderAgain] = useReducer((count: number) => count + 1, 0);

  useLayoutEffect(() => {
    const created = createDrawerResizer({
      host: () => hostRef.current,
      mirror: () => mirrorRef.current,
      handle: () => handleRef.current,
      options: () => latest.current,
    });
    resizer.current = created;
    if (latest.current.open) renderAgain();
    return created.dispose;
  }, [hostRef, latest]);
  useLayoutEffect(() => resizer.current?.fit(), [open, width, maximized, renderCount]);
  useLayoutEffect(() => resizer.current?.redraw());
  useEffect(() => {
    const observer = new ResizeObserver(() => resizer.current?.fit());
    if (hostRef.current) observer.observe(hostRef.current);
    return () => observer.disconnect();
  }, [hostRef]);

  function onPointerDown(event: PointerEvent): void {
    if (event.button !== 0) return;
    event.preventDefault();
    resizer.current?.startDrag(event);
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'ArrowLeft') resizer.current?.resizeBy(KEY_STEP_PX);
    else if (event.key === 'ArrowRight') resizer.current?.resizeBy(-KEY_STEP_PX);
    else if (event.key === 'Enter') latest.current.onReset?.();
    else return;
    event.preventDefault();
  }

  return {
    handleRef,
    mirrorRef,
    onPointerDown,
    onDoubleClick: () => latest.current.onReset?.(),
    onKeyDown,
  };
}
