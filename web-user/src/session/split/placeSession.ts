import { isSplit, type SplitState } from './splitState.ts';

/** Where a chat is dropped: on a pane, or at a side of the one page. */
export interface DropTarget {
  cell?: number;
  zone?: DropZone;
}

/** Left, top, bottom or right. */
export type DropZone = 'l' | 't' | 'b' | 'r';

export interface PlaceResult {
  /**
   * - `focus`: it is in a pane already
   * - `split`: it gets a pane
   * - `open`: it takes the one page
   * - `none`: it is there already
   */
  kind: 'focus' | 'split' | 'open' | 'none';
  state: SplitState;
  /** The pane that shows it. */
  act: number;
}

/** Finds a place for a chat beside those in view. Nothing that is in view has to leave. */
export function placeSessionInSplit(
  state: SplitState,
  id: string,
  target: DropTarget,
  routeId: string | null,
): PlaceResult {
  return isSplit(state)
    ? placeAmongPanes(state, id, target.cell)
    : placeBesidePage(state, id, target.zone ?? 'r', routeId);
}

function placeAmongPanes(state: SplitState, id: string, target = -1): PlaceResult {
  const { cells, act } = state;
  const shownAt = cells.indexOf(id);
  if (shownAt !== -1) return { kind: 'focus', state: { ...state, act: shownAt }, act: shownAt };

  const base = target in cells ? target : cells.length - 1;
  const isFree = (index: number) => cells[index] === null && index !== act;
  const free = isFree(base) ? base : cells.findIndex((_, index) => isFree(index));
  const placed = free === -1 ? cells.toSpliced(base + 1, 0, id) : cells.with(free, id);
  const at = placed.indexOf(id);
  return { kind: 'split', state: { n: placed.length, dir: 'c', cells: placed, act: at }, act: at };
}

function placeBesidePage(
  state: SplitState,
  id: string,
  zone: DropZone,
  routeId: string | null,
): PlaceResult {
  if (routeId === null) return { kind: 'open', state, act: 0 };
  if (routeId === id) return { kind: 'none', state, act: 0 };

  const isFirst = zone === 'l' || zone === 't';
  const act = isFirst ? 0 : 1;
  const dir = zone === 't' || zone === 'b' ? 'r' : 'c';
  const cells = isFirst ? [id, routeId] : [routeId, id];
  return { kind: 'split', state: { n: 2, dir, cells, act }, act };
}
