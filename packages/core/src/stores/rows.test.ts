/*
 * Checks that the rows store keeps lists and maps identical where nothing changes, and that
 * removal clears both of its maps.
 */
import { expect, it, vi } from 'vitest';
import type { TimelineRow } from '../timeline/rows.ts';
import { createRowsStore, removeSessionRows, selectRows, setSessionRows } from './rows.ts';

const rows: TimelineRow[] = [{ key: '1:user:s1', kind: 'user', turnId: '1', text: 'hi' }];

it('tells nobody when a session’s rows are set to the list it already holds', () => {
  const store = createRowsStore();
  setSessionRows(store, 's1', rows);
  const listener = vi.fn();
  store.subscribe(listener);

  setSessionRows(store, 's1', rows);
  removeSessionRows(store, 'unknown');

  expect(listener).not.toHaveBeenCalled();
  expect(selectRows('s1')(store.getState())).toBe(rows);
  // Both are the one shared empty list, so a view that compares by identity sees no change.
  expect(selectRows('s2')(store.getState())).toBe(selectRows('s3')(store.getState()));
});

it('forgets a session that has nothing but measured sizes', () => {
  const store = createRowsStore();
  // There are no rows here, so only the size cache can change when `s1` is removed.
  store.setState({ sizeCache: { s1: { 800: { a: 20 } }, s2: {} } });

  removeSessionRows(store, 's1');

  expect(store.getState()).toEqual({ bySession: {}, sizeCache: { s2: {} } });
});
