import type { DropZone } from './placeSession.ts';
import type { SplitState } from './splitState.ts';

/** In pixels; the style sheet has the same gap. */
const PANE_MIN_WIDTH = 300;
const PANE_GAP = 6;
const PANE_MIN_HEIGHT = 240;

/** How many panes stand side by side, in a grid of this width. */
export function splitColumns(n: number, dir: SplitState['dir'], width: number): number {
  if (n === 2 && dir === 'r') return 1;
  const fitting = Math.floor((width - 2 * PANE_GAP) / (PANE_MIN_WIDTH + PANE_GAP));
  return Math.max(1, Math.min(n, n <= 4 ? 2 : 3, fitting));
}

/**
 * How many tracks a pane covers. Each column has two, so that the panes of a last row that isn't full
 * can share it equally.
 */
export function cellSpan(n: number, columns: number, index: number): number {
  const last = n % columns;
  return last !== 0 && index >= n - last ? (2 * columns) / last : 2;
}

/** In fractions of the grid. */
export interface CellRect {
  left: number;
  top: number;
  width: number;
  height: number;
}

export function cellRect(
  n: number,
  dir: SplitState['dir'],
  index: number,
  width: number,
): CellRect {
  const columns = splitColumns(n, dir, width);
  const rows = Math.ceil(n / columns);
  const row = Math.floor(index / columns);
  const inRow = row === rows - 1 ? n - row * columns : columns;
  return {
    left: (index - row * columns) / inRow,
    top: row / rows,
    width: 1 / inRow,
    height: 1 / rows,
  };
}

/** The side of the page that is meant by a point in it, given in fractions. */
export function dropZoneAt(x: number, y: number, height: number): DropZone {
  if (x < 0.25) return 'l';
  const hasRoomForRows = height >= 2 * PANE_MIN_HEIGHT;
  if (hasRoomForRows && y < 0.2) return 't';
  return hasRoomForRows && y > 0.8 ? 'b' : 'r';
}

/** The first rectangle around a point, or -1. */
export function hitCell(
  rects: readonly Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>[],
  x: number,
  y: number,
  skip = -1,
): number {
  return rects.findIndex(
    ({ left, right, top, bottom }, index) =>
      index !== skip && x >= left && x <= right && y >= top && y <= bottom,
  );
}
