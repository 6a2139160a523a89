import { isRecord, parseJson } from '@qd/core/json.ts';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '#app/platform/storage/localStorage.ts';
import { EMPTY_SPLIT, isSplit, type SplitState } from './splitState.ts';

// The layout outlives a reload. Each user has an own one.

/** A stored layout beyond it is no layout. */
const SPLIT_MAX_CELLS = 24;

const keyOf = (userId: string) => `qd.split.v1:${userId}`;

export function loadSplitState(userId: string): SplitState {
  return normalizeSplitState(parseJson(readLocalStorage(pageLocalStorage(), keyOf(userId)) ?? ''));
}

export function saveSplitState(userId: string, { n, dir, cells, act }: SplitState): void {
  const storage = pageLocalStorage();
  if (isSplit({ n })) {
    writeLocalStorage(storage, keyOf(userId), JSON.stringify({ n, dir, cells, act }));
    return;
  }
  try {
    storage?.removeItem(keyOf(userId));
  } catch {
    // Closed to this page, so nothing was kept either.
  }
}

/** What can be used of a stored layout: without two chats to show, none of it. */
export function normalizeSplitState(stored: unknown): SplitState {
  if (!isRecord(stored) || !Array.isArray(stored.cells)) return EMPTY_SPLIT;
  const held: unknown[] = stored.cells;
  const n = Math.max(held.length, Number.isInteger(stored.n) ? (stored.n as number) : 0);
  if (n < 2 || n > SPLIT_MAX_CELLS) return EMPTY_SPLIT;

  const cells = Array.from({ length: n }, (_, index) => {
    const id = held[index];
    return typeof id === 'string' && id !== '' && held.indexOf(id) === index ? id : null;
  });
  if (cells.filter((id) => id !== null).length < 2) return EMPTY_SPLIT;

  const { act } = stored;
  return {
    n,
    dir: n === 2 && stored.dir === 'r' ? 'r' : 'c',
    cells,
    act: typeof act === 'number' && act in cells ? act : 0,
  };
}
