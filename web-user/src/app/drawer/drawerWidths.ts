// How the page is shared between the main column and the right drawer. Widths are whole pixels, and
// `total` is what both have together.
//
//   rest for the main column   380 and more   210 to 379        less
//   while dragging             normal         rubber            snap
//   when let go                stays          380 for the page  full screen

export const DEFAULT_DRAWER_WIDTH = 540;
const MIN_WIDTH = 320;
const MIN_MAIN_WIDTH = 380;
const SNAP_WIDTH = 210;

export type DragZone = 'normal' | 'rubber' | 'snap';

export function atLeastMinWidth(width: number): number {
  return Math.max(MIN_WIDTH, Math.round(width));
}

export function clampWidth(width: number, total: number): number {
  return atLeastMinWidth(Math.min(width, total - MIN_MAIN_WIDTH));
}

/** While it is dragged, the drawer may cover the main column. */
export function dragWidth(width: number, total: number): number {
  return atLeastMinWidth(Math.min(width, total));
}

export function dragZone(width: number, total: number): DragZone {
  const rest = total - width;
  if (rest < SNAP_WIDTH) return 'snap';
  return rest < MIN_MAIN_WIDTH ? 'rubber' : 'normal';
}

export interface DraggedWidth {
  width: number;
  maximize: boolean;
}

export function commitWidth(width: number, total: number): DraggedWidth {
  return { width: clampWidth(width, total), maximize: dragZone(width, total) === 'snap' };
}
