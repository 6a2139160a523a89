import type { TimelineRow } from '../timeline/rows.ts';
import { createStore, type Store } from './store.ts';

export interface RowsState {
  bySession: Readonly<Record<string, readonly TimelineRow[]>>;
  /** Measured row heights: session id → width bucket → row key. Written by the timeline view. */
  sizeCache: Readonly<Record<string, Readonly<Record<string, Readonly<Record<string, number>>>>>>;
}

const NO_ROWS: readonly TimelineRow[] = [];

export function createRowsStore(): Store<RowsState> {
  return createStore<RowsState>({ bySession: {}, sizeCache: {} });
}

export function setSessionRows(
  store: Store<RowsState>,
  sessionId: string,
  rows: readonly TimelineRow[],
): void {
  store.setState((state) =>
    state.bySession[sessionId] === rows
      ? state
      : { bySession: { ...state.bySession, [sessionId]: rows } },
  );
}

export function removeSessionRows(store: Store<RowsState>, sessionId: string): void {
  store.setState((state) => {
    if (!(sessionId in state.bySession) && !(sessionId in state.sizeCache)) return state;
    const { [sessionId]: _rows, ...bySession } = state.bySession;
    const { [sessionId]: _sizes, ...sizeCache } = state.sizeCache;
    return { bySession, sizeCache };
  });
}

/** The session's rows. Without any, always the same empty list, so that reads compare equal. */
export function selectRows(sessionId: string) {
  return (state: RowsState): readonly TimelineRow[] => state.bySession[sessionId] ?? NO_ROWS;
}
