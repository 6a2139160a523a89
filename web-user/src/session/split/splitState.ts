// Which chats stand side by side. The pane in use always shows what the address names.

export interface SplitState {
  /** The number of panes, 0 while there is one page. */
  readonly n: number;
  /** Columns, or two rows. */
  readonly dir: 'c' | 'r';
  /** The session in each pane, or none. */
  readonly cells: readonly (string | null)[];
  /** The pane in use. */
  readonly act: number;
}

export const EMPTY_SPLIT: SplitState = { n: 0, dir: 'c', cells: [], act: 0 };

/** The numbers of panes that are offered. */
export const SPLIT_PANE_COUNTS = [2, 4, 6] as const;

export function isSplit({ n }: Pick<SplitState, 'n'>): boolean {
  return n > 0;
}

/** Brings the pane in use in line with the open session, or with the home page without one. */
export function followRoute(state: SplitState, routeId: string | null): SplitState {
  if (!isSplit(state)) return state;
  const { cells, act } = state;
  if (cells[act] === routeId) return state;
  const shownAt = cells.indexOf(routeId);
  return shownAt === -1 ? withCell(state, act, routeId) : { ...state, act: shownAt };
}

/** Another number of panes. The one in use stays, and of the others as many as fit. */
export function resizeSplit(
  state: SplitState,
  count: number,
  dir: SplitState['dir'],
  routeId: string | null,
): SplitState {
  const cells = isSplit(state) ? state.cells : [routeId];
  const activeId = cells[state.act] ?? null;
  const kept = cells.filter((id) => id !== null).slice(0, count);
  if (activeId !== null && !kept.includes(activeId)) kept[count - 1] = activeId;
  const placed = Array.from({ length: count }, (_, index) => kept[index] ?? null);
  return { n: count, dir, cells: placed, act: Math.max(0, placed.indexOf(activeId)) };
}

export interface ClosedPane {
  state: SplitState;
  /** What to open then: a session, or the home page for null. */
  open?: string | null;
}

/** Takes a pane away. With one left, there is one page again. */
export function closePane(state: SplitState, index: number): ClosedPane {
  const { cells, act } = state;
  if (index < 0 || index >= cells.length) return { state };

  const isActive = index === act;
  const left = cells.toSpliced(index, 1);
  const sessionsLeft = left.filter((id) => id !== null);
  const keepsHome = !isActive && cells[act] === null;
  if (sessionsLeft.length + Number(keepsHome) <= 1) {
    const survivor = keepsHome ? null : (sessionsLeft[0] ?? null);
    const isOpen = !isActive && survivor === cells[act];
    return isOpen ? { state: EMPTY_SPLIT } : { state: EMPTY_SPLIT, open: survivor };
  }

  const next = { ...state, n: left.length, cells: left };
  if (!isActive) return { state: { ...next, act: index < act ? act - 1 : act } };
  const heir = nearestSession(left, Math.min(index, left.length - 1));
  return { state: { ...next, act: heir }, open: left[heir] ?? null };
}

/** The session at this place or nearest to it, rather behind it than before it. */
function nearestSession(cells: SplitState['cells'], start: number): number {
  const hasSession = (index: number) => typeof cells[index] === 'string';
  for (let distance = 0; distance < cells.length; distance += 1) {
    if (hasSession(start + distance)) return start + distance;
    if (hasSession(start - distance)) return start - distance;
  }
  return start;
}

/** Shows a session in a pane, which is then the one in use. It leaves the pane where it was. */
export function putInCell(state: SplitState, index: number, id: string): SplitState {
  if (index < 0 || index >= state.cells.length) return state;
  const cells = state.cells.map((held) => (held === id ? null : held)).with(index, id);
  return { ...state, cells, act: index };
}

/** Makes room for the home page, which is then in use. */
export function clearCell(state: SplitState, index: number): SplitState {
  if (index < 0 || index >= state.cells.length) return state;
  return { ...withCell(state, index, null), act: index };
}

/** Exchanges two panes. The one in use stays so, wherever it goes. */
export function swapCells(state: SplitState, a: number, b: number): SplitState {
  const { cells, act } = state;
  const [first, second] = [cells[a], cells[b]];
  if (a === b || first === undefined || second === undefined) return state;
  const moved = act === a ? b : act === b ? a : act;
  return { ...state, cells: cells.with(a, second).with(b, first), act: moved };
}

/** Empties the pane of a session that can't be shown, unless it is the one in use. */
export function emptyCellOf(state: SplitState, id: string): SplitState {
  const index = state.cells.indexOf(id);
  return index === -1 || index === state.act ? state : withCell(state, index, null);
}

/** Drops sessions that the user has put away. With nothing beside the pane in use, there is one page again. */
export function dropSessions(state: SplitState, ids: readonly string[]): SplitState {
  const next = ids.reduce(emptyCellOf, state);
  if (next === state) return state;
  const inUse = next.cells.filter((id, index) => id !== null || index === next.act);
  return inUse.length < 2 ? EMPTY_SPLIT : next;
}

function withCell(state: SplitState, index: number, id: string | null): SplitState {
  return { ...state, cells: state.cells.with(index, id) };
}
