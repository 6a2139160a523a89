import { lookUp } from '../lookUp.ts';
import type { TimelineRow } from '../timeline/rows.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface RowsState {
  readonly bySession: Readonly<Record<string, readonly TimelineRow[]>>;
  /** Measured row heights: session id → width bucket → row key. Written by the timeline view. */
  readonly sizeCache: Readonly<
    Record<string, Readonly<Record<string, Readonly<Record<string, number>>>>>
  >;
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
  store.setState(({ bySession }) => ({ bySession: withEntry(bySession, sessionId, rows) }));
}

export function removeSessionRows(store: Store<RowsState>, sessionId: string): void {
  store.setState(({ bySession, sizeCache }) => ({
    bySession: withoutEntry(bySession, sessionId),
    sizeCache: withoutEntry(sizeCache, sessionId),
  }));
}

/** The session's rows. Without any, always the same empty list, so that reads compare equal. */
export function selectRows(sessionId: string) {
  return (state: RowsState): readonly TimelineRow[] =>
    lookUp(state.bySession, sessionId) ?? NO_ROWS;
}
