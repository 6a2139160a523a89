/*
 * Exercises tab identity and the toggle directly on a drawer store, without rendering anything.
 */
import { createDrawerStore, selectDrawer } from '@qd/core/stores/drawer.ts';
import { expect, it } from 'vitest';
import {
  activeDrawerType,
  drawerTab,
  openDrawerTab,
  tabInstanceKey,
  toggleDrawerTab,
} from './drawerTabs.ts';

it('tells the tabs of one type apart by their key', () => {
  const tabs = [
    drawerTab('subagent', 't1'),
    drawerTab('preview', '3'),
    drawerTab('preview'),
    drawerTab('files', 'x'),
  ];
  // A preview without a key keeps the colon in its id and has no `tabId`. `files` ignores the key
  // `x`, so its key reads back as empty.
  expect(tabs).toEqual([
    { id: 'subagent:t1', type: 'subagent', params: { toolCallId: 't1' } },
    { id: 'preview:3', type: 'preview', params: { tabId: '3' } },
    { id: 'preview:', type: 'preview', params: {} },
    { id: 'files', type: 'files', params: {} },
  ]);
  expect(tabs.map(tabInstanceKey)).toEqual(['t1', '3', '', '']);
});

it('closes the drawer that shows a type already, and otherwise brings its first tab to the front', () => {
  const store = createDrawerStore();
  const drawer = () => selectDrawer('s1')(store.getState());
  // Two previews are there from the start, so the last toggle has to choose: the first in order
  // wins, though the other was opened later.
  openDrawerTab(store, 's1', drawerTab('preview', '1'));
  openDrawerTab(store, 's1', drawerTab('preview', '2'));

  toggleDrawerTab(store, 's1', 'changes');
  expect(activeDrawerType(drawer())).toBe('changes');
  toggleDrawerTab(store, 's1', 'changes');
  expect(activeDrawerType(drawer())).toBeNull();
  toggleDrawerTab(store, 's1', 'preview');
  expect(drawer()).toMatchObject({ open: true, activeTabId: 'preview:1' });
  // Two previews and `changes`: toggling found an existing preview and made no fourth tab.
  expect(drawer().tabs).toHaveLength(3);
});
