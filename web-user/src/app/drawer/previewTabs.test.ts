/*
 * Pins how a drawer's preview tabs are brought in line with a list of preview keys and the active
 * one among them. Tabs are written as ids and rebuilt through `drawerTab`, and results are
 * compared by id.
 */
import { expect, it } from 'vitest';
import { drawerTab } from './drawerTabs.ts';
import { reconcilePreviewTabs } from './previewTabs.ts';

/**
 * `preview:` splits into an empty key and so makes the lone tab; `files` has no key at all. The
 * cast only satisfies the compiler, as other types pass through too.
 */
const tabOf = (id: string) => {
  const [type, key] = id.split(':');
  return drawerTab(type as 'preview', key);
};

// In the fourth row the previews hold the first, second and fourth places. Those places are filled
// anew in the order 1, 2, 3, while `files` stays third.
it.each([
  {
    why: 'gives the lone tab to the first preview',
    tabs: ['changes', 'preview:'],
    active: 'changes',
    previews: ['3'],
    becomes: ['changes', 'preview:3'],
    nowActive: 'changes',
  },
  {
    why: 'keeps the lone tab while there is no preview',
    tabs: ['preview:', 'preview:1'],
    active: 'preview:1',
    previews: [],
    becomes: ['preview:'],
    nowActive: 'preview:',
  },
  {
    why: 'follows the previews to the active one',
    tabs: ['preview:1', 'files'],
    active: 'preview:1',
    previews: ['1', '2'],
    becomes: ['preview:1', 'preview:2', 'files'],
    nowActive: 'preview:2',
  },
  {
    why: 'keeps the order of the previews, whatever stands between them',
    tabs: ['preview:1', 'preview:3', 'files', 'preview:2'],
    active: 'files',
    previews: ['1', '2', '3'],
    becomes: ['preview:1', 'preview:2', 'files', 'preview:3'],
    nowActive: 'files',
  },
  {
    why: 'shows what is left when the last preview goes',
    tabs: ['changes', 'preview:3'],
    active: 'preview:3',
    previews: [],
    becomes: ['changes'],
    nowActive: 'changes',
  },
])('$why', ({ tabs, active, previews, becomes, nowActive }) => {
  const drawer = { open: true, tabs: tabs.map(tabOf), activeTabId: active };
  // The last preview of the list plays the active one, and null stands for none.
  const next = reconcilePreviewTabs(drawer, previews, previews.at(-1) ?? null);
  expect([next.open, next.tabs.map(({ id }) => id), next.activeTabId]).toEqual([
    true,
    becomes,
    nowActive,
  ]);
  // Reconciling a settled drawer must give back the very same object, not merely an equal one.
  expect(reconcilePreviewTabs(next, previews, previews.at(-1) ?? null)).toBe(next);
});

it('closes a drawer that has nothing left', () => {
  const drawer = { open: true, tabs: [drawerTab('preview', '3')], activeTabId: 'preview:3' };
  expect(reconcilePreviewTabs(drawer, [], null)).toEqual({ open: false, tabs: [] });
});

it('leaves a drawer without previews as it is', () => {
  const drawer = { open: true, tabs: [drawerTab('files')], activeTabId: 'files' };
  // A preview exists, yet no tab is added, because the drawer had no preview tab before.
  expect(reconcilePreviewTabs(drawer, ['1'], '1')).toBe(drawer);
});
