import { hitCell } from './splitGeometry.ts';

/** Below it a press is a click, in pixels. */
const DRAG_AFTER = 5;
/** As long as the style sheet takes to bring a pane back. */
const RETURN_MS = 300;

export interface PaneDragOptions {
  /** All panes, in the order of their cells. */
  panes: readonly HTMLElement[];
  /** The press ended where it began. */
  onPress: () => void;
  /** Called while both still stand where the user sees them. */
  onSwap: (pane: HTMLElement, target: HTMLElement) => void;
}

interface Lifted {
  /** Where the panes stood when it was lifted. */
  rects: DOMRect[];
  /** The pane with which it would change places. */
  target?: HTMLElement;
}

/** Lets a pressed pane follow the pointer until it is released on another one, or nowhere. */
export function startPaneDrag(pane: HTMLElement, down: PointerEvent, options: PaneDragOptions) {
  const { panes, onPress, onSwap } = options;
  const own = panes.indexOf(pane);
  const listeners = new AbortController();
  let lifted: Lifted | undefined;

  function move({ clientX: x, clientY: y }: PointerEvent): void {
    const [dx, dy] = [x - down.clientX, y - down.clientY];
    if (!lifted && Math.hypot(dx, dy) < DRAG_AFTER) return;
    lifted ??= lift();
    pane.style.translate = `${dx}px ${dy}px`;

    const { rects, target: before } = lifted;
    const target = panes[hitCell(rects, x, y, own)];
    if (target === before) return;
    if (before) bringBack(before);
    if (target) yieldTo(target, rects[own]!, rects[panes.indexOf(target)]!);
    markGap(target ?? pane);
    lifted.target = target;
  }

  function lift(): Lifted {
    markGap(pane);
    document.documentElement.dataset.paneDrag = '';
    const rects = panes.map((other) => other.getBoundingClientRect());
    pane.dataset.move = 'lifted';
    return { rects };
  }

  function end(): void {
    listeners.abort();
    delete document.documentElement.dataset.paneDrag;
    delete pane.parentElement?.dataset.gap;
  }

  function giveUp(): void {
    end();
    for (const moved of [pane, lifted?.target]) if (moved && lifted) bringBack(moved);
  }

  function release(): void {
    if (!lifted) {
      end();
      onPress();
      return;
    }
    swallowClick(300);
    const { target } = lifted;
    if (!target) {
      giveUp();
      return;
    }
    end();
    onSwap(pane, target);
    for (const moved of [pane, target]) putDown(moved);
  }

  const asFirst = { capture: true, signal: listeners.signal };
  window.addEventListener('pointermove', move, asFirst);
  window.addEventListener('pointerup', release, asFirst);
  window.addEventListener('pointercancel', giveUp, asFirst);
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !lifted) return;
      event.preventDefault();
      event.stopPropagation();
      giveUp();
      // The button is still down.
      window.addEventListener('pointerup', () => swallowClick(300), { capture: true, once: true });
    },
    asFirst,
  );
}

/** Shows the place that a pane has left. */
function markGap(pane: HTMLElement): void {
  const grid = pane.parentElement;
  if (!grid) return;
  const { offsetTop: top, offsetLeft: left, offsetWidth: width, offsetHeight: height } = pane;
  for (const [name, value] of Object.entries({ top, left, width, height })) {
    grid.style.setProperty(`--gap-${name}`, `${value}px`);
  }
  grid.dataset.gap = '';
}

/** Moves a pane to where the lifted one stood. */
function yieldTo(pane: HTMLElement, place: DOMRect, own: DOMRect): void {
  pane.dataset.move = 'yielding';
  pane.style.translate = `${place.left - own.left}px ${place.top - own.top}px`;
}

function bringBack(pane: HTMLElement): void {
  pane.dataset.move = 'returning';
  pane.style.translate = '';
  setTimeout(() => {
    if (pane.dataset.move === 'returning') delete pane.dataset.move;
  }, RETURN_MS);
}

function putDown(pane: HTMLElement): void {
  delete pane.dataset.move;
  pane.style.translate = '';
}

/** The click that ends a press belongs to the press, not to what lies below. */
export function swallowClick(withinMs: number): void {
  const listeners = new AbortController();
  const { signal } = listeners;
  window.addEventListener(
    'click',
    (event) => {
      event.preventDefault();
      event.stopPropagation();
      listeners.abort();
    },
    { capture: true, signal },
  );
  setTimeout(() => listeners.abort(), withinMs);
}
