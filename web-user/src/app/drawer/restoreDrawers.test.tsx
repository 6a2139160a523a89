import { createDrawerStore, selectDrawer } from '@qd/core/stores/drawer.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { drawerTab, openDrawerTab } from './drawerTabs.ts';
import { restoreDrawers } from './restoreDrawers.ts';

beforeEach(() => sessionStorage.clear());

it('brings drawers and layout back after a reload', () => {
  const before = createDrawerStore();
  restoreDrawers(before, sessionStorage);
  openDrawerTab(before, 's1', drawerTab('files'));
  before.setLayoutWidth(600);

  const after = createDrawerStore();
  restoreDrawers(after, sessionStorage);
  expect(selectDrawer('s1')(after.getState())).toMatchObject({ open: true, activeTabId: 'files' });
  expect(after.getState().layout).toEqual({ width: 600 });
});

it('takes the common width from a drawer of the first version', () => {
  sessionStorage.setItem('qd.drawer.s1', '{"open":true,"tabs":[{"key":"files:"}],"width":700}');
  sessionStorage.setItem('qd.drawer.s2', 'nonsense');
  const store = createDrawerStore();
  restoreDrawers(store, sessionStorage);
  expect(store.getState()).toEqual({
    bySession: { s1: { open: true, tabs: [drawerTab('files')], activeTabId: 'files' } },
    layout: { width: 700 },
  });
});

it('goes on without storage that fails', () => {
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(() => {
    throw new Error('closed');
  });
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  sessionStorage['qd.drawer.s1'] = '{}';
  const store = createDrawerStore();
  restoreDrawers(store, sessionStorage);
  openDrawerTab(store, 's1', drawerTab('files'));
  expect(selectDrawer('s1')(store.getState()).open).toBe(true);
});
