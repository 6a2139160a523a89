import { useEffect, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { prefersReducedMotion } from '#kit/ui/index.ts';
import { splitColumns } from './splitGeometry.ts';
import { isSplit, type SplitState } from './splitState.ts';

const EASING = 'cubic-bezier(.2, .8, .2, 1)';
const MOVE_MS = 340;
const ENTER_MS = 260;
const ENTER_STAGGER_MS = 50;

/** Where the panes stood last, for their way to the next layout. */
interface PaneMemory {
  rects: Map<Element, DOMRect>;
  running: Animation[];
  isFresh: boolean;
}

/** What the next layout should know. */
export interface PaneMotion {
  /** The pane that comes into use is new, also where its element was in view before. */
  expectNew: () => void;
  /** The panes don't stand where the last layout has put them. */
  startFromHere: (panes: readonly HTMLElement[]) => void;
}

/** The panes in the order of their cells. */
export function panesIn(grid: Element | null): HTMLElement[] {
  const panes = [...(grid?.querySelectorAll<HTMLElement>(':scope > .pg-p') ?? [])];
  return panes.toSorted((a, b) => Number(a.dataset.cell) - Number(b.dataset.cell));
}

/**
 * Lets the panes glide from one layout to the next: each pane from its own place, new ones fading in.
 * A lone page fills the window, and its pane has no box of its own.
 */
export function usePaneLayout(
  grid: RefObject<HTMLElement | null>,
  view: SplitState,
  paneKeys: readonly string[],
): { columns: number; motion: PaneMotion } {
  const memory = useRef<PaneMemory>({ rects: new Map(), running: [], isFresh: false });
  const [width, setWidth] = useState(Infinity);
  const columns = splitColumns(view.n, view.dir, width);
  const layout = [view.n, view.dir, columns, ...paneKeys].join(' ');
  const isOn = isSplit(view);

  // Before the panes are measured.
  useLayoutEffect(() => showPaneInUse(grid.current), [grid, layout, view.act]);
  useLayoutEffect(() => {
    const { rects: before, running, isFresh } = memory.current;
    for (const animation of running) animation.cancel();
    const panes = panesIn(grid.current);
    const rects = measure(panes);
    memory.current = { rects, running: [], isFresh: false };
    if (prefersReducedMotion()) return;

    const isNew = (pane: Element) => isFresh && pane.matches('[data-pane-active]');
    memory.current.running = panes.flatMap((pane, index) => {
      const box = boxOf(pane);
      const [was, now] = [before.get(pane), rects.get(pane)];
      if (!box || !hasSize(now)) return [];
      if (hasSize(was) && !isNew(pane)) return move(box, was, now);
      if (!isOn || (before.size === 0 && !isNew(pane))) return [];
      return enter(box, isFresh ? 0 : index * ENTER_STAGGER_MS);
    });
    // Panes that are larger on their way would make the grid scroll.
    void markMoving(grid.current, memory.current.running);
  }, [grid, layout, isOn]);

  useEffect(() => {
    const area = grid.current?.closest('main') ?? grid.current?.parentElement;
    if (!area) return undefined;
    const observer = new ResizeObserver(() => {
      const { current } = memory;
      const isMoving = current.running.some(({ playState }) => playState === 'running');
      if (!isMoving) current.rects = measure(panesIn(grid.current));
      setWidth(area.clientWidth || Infinity);
      showPaneInUse(grid.current);
    });
    observer.observe(area);
    return () => observer.disconnect();
  }, [grid]);

  const [motion] = useState<PaneMotion>(() => ({
    expectNew: () => void (memory.current.isFresh = true),
    startFromHere: (panes) => {
      for (const [pane, rect] of measure(panes)) memory.current.rects.set(pane, rect);
    },
  }));
  return { columns, motion };
}

/** Small windows have room for some of the panes only. */
function showPaneInUse(grid: HTMLElement | null): void {
  grid?.querySelector(':scope > [data-pane-active]')?.scrollIntoView({ block: 'nearest' });
}

/** What is seen of a pane. */
function boxOf(pane: Element): Element | null {
  return getComputedStyle(pane).display === 'contents' ? pane.firstElementChild : pane;
}

function measure(panes: readonly Element[]): PaneMemory['rects'] {
  return new Map(
    panes.flatMap((pane) => {
      const rect = boxOf(pane)?.getBoundingClientRect();
      return rect ? [[pane, rect] as const] : [];
    }),
  );
}

function hasSize(rect: DOMRect | undefined): rect is DOMRect {
  return rect !== undefined && rect.width > 0 && rect.height > 0;
}

function move(box: Element, was: DOMRect, now: DOMRect): Animation[] {
  const [dx, dy] = [was.left - now.left, was.top - now.top];
  const [sx, sy] = [was.width / now.width, was.height / now.height];
  if (Math.abs(dx) + Math.abs(dy) <= 1 && Math.abs(sx - 1) + Math.abs(sy - 1) <= 0.01) return [];
  const start = `translate(${dx}px, ${dy}px) scale(${sx}, ${sy})`;
  return [
    box.animate(
      [
        // Above those that stay.
        { transform: start, transformOrigin: '0 0', zIndex: 2 },
        { transform: 'none', transformOrigin: '0 0', zIndex: 2 },
      ],
      { duration: MOVE_MS, easing: EASING },
    ),
  ];
}

function enter(box: Element, delay: number): Animation[] {
  return [
    box.animate(
      [
        { opacity: 0, transform: 'scale(0.96)' },
        { opacity: 1, transform: 'none' },
      ],
      { duration: ENTER_MS, easing: EASING, delay, fill: 'backwards' },
    ),
  ];
}

async function markMoving(grid: HTMLElement | null, running: readonly Animation[]): Promise<void> {
  if (!grid || running.length === 0) return;
  grid.dataset.moving = '';
  await Promise.allSettled(running.map(({ finished }) => finished));
  const isMoving = grid.getAnimations({ subtree: true }).some((other) => running.includes(other));
  if (isMoving) return;
  delete grid.dataset.moving;
  // On its way it was somewhere else.
  showPaneInUse(grid);
}
