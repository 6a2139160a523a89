/*
 * Tests the drawer store: which tab is active after a close, where new tabs go, and how the width
 * survives maximizing. State is read through the selectors or directly after each run of calls, so
 * every expectation depends on the calls before it.
 */
import { expect, it } from 'vitest';
import { createDrawerStore, selectDrawer, selectDrawerLayout } from './drawer.ts';

const tab = (id: string) => ({ id, type: 'preview', params: {} });

it('makes the tab that moves into the place of a closed one active, and closes with the last', () => {
  const store = createDrawerStore();
  const drawer = () => selectDrawer('s1')(store.getState());
  for (const id of ['a', 'b', 'c']) store.openTab('s1', tab(id), { multiple: true });

  store.setActiveTab('s1', 'b');
  store.setActiveTab('s1', 'unknown');
  store.closeTab('s1', 'unknown');
  store.closeTab('s1', 'b');
  expect(drawer()).toMatchObject({ open: true, activeTabId: 'c' });
  // `c` was last in the strip, so nothing moves into its place and the new last tab, `a`, takes
  // over.
  store.closeTab('s1', 'c');
  expect(drawer()).toMatchObject({ open: true, activeTabId: 'a' });
  store.closeTab('s1', 'a');
  expect(drawer()).toEqual({ open: false, tabs: [], activeTabId: undefined });
});

it('counts opened tabs across sessions and opens them beside the active one', () => {
  const store = createDrawerStore();
  store.restore('s1', { open: false, tabs: [tab('a'), tab('b')], activeTabId: 'a' });
  // Without `multiple` the type serves as the id, so `x` is stored as `preview`.
  store.openTab('s2', tab('x'));
  store.openTab('s1', tab('c'), { multiple: true });

  expect(store.getState().bySession).toMatchObject({
    s1: { open: true, tabs: [{ id: 'a' }, { id: 'c', openSeq: 2 }, { id: 'b' }], activeTabId: 'c' },
    s2: { tabs: [{ id: 'preview', openSeq: 1 }] },
  });
});

it('returns to the width from before it was maximized', () => {
  const store = createDrawerStore();
  const layout = () => selectDrawerLayout(store.getState());
  store.setLayoutWidth(600);
  store.setLayoutMaximized(true);
  expect(layout()).toEqual({ width: 600, maximized: true, restoreWidth: 600 });
  // Already maximized, so only the width to return to changes, from 600 to 480.
  store.setLayoutMaximized(true, 480);
  store.setLayoutMaximized(false);
  expect(layout()).toEqual({ width: 480, maximized: false });
});
