import {
  clampWidth,
  commitWidth,
  dragWidth,
  dragZone,
  type DraggedWidth,
  type DragZone,
} from './drawerWidths.ts';
import { followPointer, type PointerPress } from './pointerDrag.ts';

export interface DrawerResizeOptions {
  open: boolean;
  /** As the user has set it. In a small window the drawer gets less. */
  width: number;
  maximized: boolean;
  onDragStart?: () => void;
  /** Where the edge is, and what letting go would do; null when the drag is over. */
  onDragMove?: (drag: { width: number; zone: DragZone } | null) => void;
  onCommit: (dragged: DraggedWidth) => void;
  onReset?: () => void;
}

export interface DrawerResizerParts {
  /** The element whose width the main column and the drawer share. */
  host: () => HTMLElement | null;
  /** Another element that gets the same width and classes. */
  mirror: () => HTMLElement | null;
  handle: () => HTMLElement | null;
  options: () => DrawerResizeOptions;
}

export type DrawerResizer = ReturnType<typeof createDrawerResizer>;

const WIDTH = '--dw-w';
const DRAG_CLASSES = ['dw-drag', 'dw-rubber', 'dw-snap'];

/**
 * Writes the drawer's width straight to the page, so that a drag changes nothing but that. The owner
 * learns of it once, when the handle is let go.
 */
export function createDrawerResizer({ host, mirror, handle, options }: DrawerResizerParts) {
  let shown = { open: false, isFull: false, width: 0 };
  let cancelDrag: (() => void) | undefined;

  const elements = () => [host(), mirror()].filter((element) => element !== null);

  function setClass(name: string, isSet: boolean): void {
    for (const { classList } of elements()) classList.toggle(name, isSet);
  }

  function setWidth(width: number): void {
    // A closed drawer has none: writing one would style the whole page anew.
    const value = width > 0 ? `${width}px` : '';
    for (const { style } of elements()) {
      if (style.getPropertyValue(WIDTH) !== value) style.setProperty(WIDTH, value);
    }
    handle()?.setAttribute('aria-valuenow', String(width));
    handle()?.setAttribute('aria-valuetext', `${width} px`);
  }

  /** Writes the same state again, over whatever has changed the elements meanwhile. */
  function redraw(): void {
    if (cancelDrag) return;
    setClass('dw-on', shown.open);
    setClass('dw-max', shown.isFull);
    setWidth(shown.width);
  }

  /** Fits the drawer into the page as it is now. */
  function fit({ open, width, maximized } = options()): void {
    const page = host();
    if (!page) return;
    const isFull = open && maximized;
    shown = { open, isFull, width: 0 };
    // Only now: the question makes the browser lay out a page that has just been drawn.
    if (open) {
      const { clientWidth } = page;
      handle()?.setAttribute('aria-valuemax', String(clientWidth));
      shown.width = isFull ? clientWidth : clampWidth(width, clientWidth);
    }
    redraw();
  }

  function commit({ width, maximize }: DraggedWidth): void {
    const { open, onCommit } = options();
    const dragged = { width, maximize: maximize && open };
    // At once; the owner's answer takes another render.
    fit({ ...options(), width, maximized: dragged.maximize });
    onCommit(dragged);
  }

  function startDrag(press: PointerPress): void {
    const page = host();
    if (!page) return;
    cancelDrag?.();

    const total = () => page.clientWidth;
    const widthAt = (x: number) => page.getBoundingClientRect().right - x;
    const heldWidth = Number.parseFloat(page.style.getPropertyValue(WIDTH));
    // The edge stays where the pointer took it.
    const offset = heldWidth > 0 ? heldWidth - widthAt(press.clientX) : 0;
    const draggedWidth = (x: number) => dragWidth(widthAt(x) + offset, total());

    function move(x: number): void {
      const width = draggedWidth(x);
      const zone = dragZone(width, total());
      setWidth(width);
      setClass('dw-rubber', zone === 'rubber');
      setClass('dw-snap', zone === 'snap');
      options().onDragMove?.({ width, zone });
    }

    function end(x: number | null): void {
      cancelDrag = undefined;
      for (const name of DRAG_CLASSES) setClass(name, false);
      options().onDragMove?.(null);
      if (x === null) fit();
      else commit(commitWidth(draggedWidth(x), total()));
    }

    options().onDragStart?.();
    cancelDrag = followPointer(press, { onMove: move, onEnd: end });
    setClass('dw-drag', true);
    setClass('dw-max', false);
    move(press.clientX);
  }

  /** For the keyboard. A drawer in full screen has no edge to move. */
  function resizeBy(change: number): void {
    if (shown.isFull) return;
    commit({ width: clampWidth(shown.width + change, host()?.clientWidth ?? 0), maximize: false });
  }

  function dispose(): void {
    cancelDrag?.();
    for (const name of ['dw-on', 'dw-max']) setClass(name, false);
    for (const { style } of elements()) style.removeProperty(WIDTH);
  }

  return { fit, redraw, startDrag, resizeBy, dispose };
}
