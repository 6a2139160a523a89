/*
 * Checks that drawers and layouts survive being written and read back, and that damaged or
 * first-version JSON is reduced to what can be understood.
 */
import { expect, it } from 'vitest';
import { decodeDrawer, decodeLayout, encodeDrawer, encodeLayout } from './drawerRecords.ts';
import { drawerTab } from './drawerTabs.ts';

it('reads back what it has written', () => {
  const tabs = [drawerTab('files'), drawerTab('preview', '3')];
  const drawer = { open: true, tabs, activeTabId: 'preview:3' };
  // The decoder also returns `width: undefined` here, which `toEqual` ignores.
  expect(decodeDrawer(encodeDrawer(drawer))).toEqual({ drawer });
  const layout = { width: 640, maximized: true, restoreWidth: 500 };
  expect(decodeLayout(encodeLayout(layout))).toEqual(layout);
});

// In the first row the second `files` id comes too late, and the active `plan:1` was dropped, so
// the first tab takes over. In the second, `side:x` loses its key, `constructor:x` matches no
// type, and the bare `files` has no colon. The width comes from 700.4 because that drawer is open
// and maximized.
it.each([
  {
    why: 'leaves out strange, unknown and repeated tabs',
    record: {
      v: 2,
      open: 1,
      tabs: [
        null,
        'files',
        { id: 1, type: 'files' },
        { id: 'plan:1', type: 'plan' },
        { id: 'files', type: 'files', params: [] },
        { id: 'files', type: 'changes' },
      ],
      activeTabId: 'plan:1',
    },
    decoded: { drawer: { open: true, tabs: [drawerTab('files')], activeTabId: 'files' } },
  },
  {
    why: 'understands the first version',
    record: {
      open: true,
      tabs: ['file:a', 'agent:t1', 'side:x', 'constructor:x', 'files'].map((key) => ({ key })),
      activeKey: 'agent:t1',
      width: 500,
      maximized: true,
      restoreWidth: 700.4,
    },
    decoded: {
      drawer: {
        open: true,
        tabs: [drawerTab('files'), drawerTab('subagent', 't1'), drawerTab('sideChat')],
        activeTabId: 'subagent:t1',
      },
      width: 700,
    },
  },
  { why: 'takes an empty drawer', record: {}, decoded: { drawer: { open: false, tabs: [] } } },
  { why: 'refuses anything but a record', record: [], decoded: undefined },
])('$why', ({ record, decoded }) => {
  expect(decodeDrawer(JSON.stringify(record))).toEqual(decoded);
});

// A width of 12 is raised to 320. `restoreWidth` is dropped in the first row because `maximized`
// is 1 and not true.
it.each([
  { text: '{"v":1,"width":12,"maximized":1,"restoreWidth":9}', layout: { width: 320 } },
  { text: '{"v":1,"width":"600"}', layout: {} },
  { text: '{"v":2,"width":600}', layout: undefined },
  { text: '{', layout: undefined },
  { text: null, layout: undefined },
])('reads the layout $text as $layout', ({ text, layout }) => {
  expect(decodeLayout(text)).toEqual(layout);
});
