import { expect, it, vi } from 'vitest';
import { createPreviewStore } from './previewStore.ts';
import { previewTabLabel } from './previewTabModel.ts';

const SITE = 'http://localhost:3000/';

function createStore(stored?: unknown) {
  const items = new Map<string, string>();
  if (stored !== undefined) items.set('qd.preview.s1', JSON.stringify(stored));
  const storage = {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: vi.fn((key: string, value: string) => void items.set(key, value)),
  };
  const store = createPreviewStore(storage);
  const listener = vi.fn();
  store.subscribe(listener);
  return {
    store,
    storage,
    listener,
    pv: () => store.get('s1').pv,
    tabs: () => store.get('s1').pv.tabs.map(({ cur }) => cur),
    stored: () => JSON.parse(items.get('qd.preview.s1') ?? 'null') as unknown,
  };
}

it('shows an address in the tab that has it, else in a blank one, else in a new one', () => {
  const { store, pv, tabs } = createStore();
  store.newTab('s1');
  expect(store.get('s1').focusAddr).toBe(1);
  store.open('s1', SITE);
  store.open('s1', `${SITE}b`);
  expect(tabs()).toEqual([SITE, `${SITE}b`]);

  const { load } = pv().tabs[0]!;
  store.open('s1', SITE);
  expect(pv()).toMatchObject({ active: 1, cur: SITE, tabs: [{ load }, {}] });
  store.openNew('s1', SITE);
  expect(tabs()).toEqual([SITE, `${SITE}b`, SITE]);
});

it('goes back and forward, and drops what lay ahead when it goes elsewhere', () => {
  const { store, pv, listener } = createStore();
  for (const path of ['a', 'b', 'c']) store.go('s1', SITE + path);
  store.step('s1', -1);
  store.step('s1', -1);
  listener.mockClear();
  store.step('s1', -1);
  expect(listener).not.toHaveBeenCalled();
  expect(pv()).toMatchObject({ cur: `${SITE}a`, hi: 0 });

  store.navigated('s1', 1, `${SITE}d`);
  store.go('s1', `${SITE}d`);
  expect(pv().hist).toEqual([`${SITE}a`, `${SITE}d`]);
});

it('gets back past a page that leads on to another', () => {
  const { store, pv } = createStore();
  store.go('s1', SITE);
  store.go('s1', `${SITE}old`);
  store.navigated('s1', 1, `${SITE}new`, 'New', false);
  expect(pv()).toMatchObject({ cur: `${SITE}new`, hi: 1 });
  store.step('s1', -1);
  expect(pv().cur).toBe(SITE);
});

it('wakes nobody and stores nothing when nothing has changed', () => {
  const { store, storage, listener, pv } = createStore();
  store.open('s1', SITE, 'Site');
  store.navigated('s1', 1, SITE, 'Page');
  const before = pv();
  listener.mockClear();
  storage.setItem.mockClear();

  store.open('s1', SITE, 'Site');
  store.note('s1', `${SITE}other`);
  store.navigated('s1', 1, SITE, 'Page');
  store.navigated('s1', 9, `${SITE}gone`);
  store.selectTab('s1', 1);
  store.closeOthers('s1', 1);
  store.closeTab('s1', 9);
  store.setErr('s1', false);
  store.setClosed('s1', false);
  store.focusedAddr('s1');
  expect(pv()).toBe(before);
  expect(listener).not.toHaveBeenCalled();

  // Pages change their titles all the time.
  store.navigated('s1', 1, SITE, 'Page (1)');
  expect(listener).toHaveBeenCalledOnce();
  expect(storage.setItem).not.toHaveBeenCalled();
});

it.each([
  { close: 2, active: 2, next: 3, why: 'the right neighbour' },
  { close: 3, active: 3, next: 2, why: 'the left one at the end' },
  { close: 1, active: 3, next: 3, why: 'the same as before for another tab' },
])('closing tab $close shows $why', ({ close, active, next }) => {
  const { store, pv } = createStore();
  for (const path of ['a', 'b', 'c']) store.openNew('s1', SITE + path);
  store.selectTab('s1', active);
  expect(store.closeTab('s1', close)).toBe(2);
  expect(pv()).toMatchObject({ active: next, cur: pv().tabs.find(({ id }) => id === next)!.cur });
});

it('has no active tab after the last one, and never uses its id again', () => {
  const { store, pv } = createStore();
  store.openNew('s1', SITE);
  expect(store.closeTab('s1', 1)).toBe(0);
  expect(pv()).toMatchObject({ active: -1, cur: null, hist: [], hi: -1, nextId: 2 });
});

it('lists each host once, the newest first, under its last title', () => {
  const { store, pv } = createStore();
  store.note('s1', `${SITE}deep/page`, 'Shop');
  store.note('s1', 'http://localhost:4000/');
  store.note('s1', 'https://localhost:3000/x');
  expect(pv().list).toEqual([{ url: SITE, title: 'Shop' }, { url: 'http://localhost:4000/' }]);
  expect(pv().cur).toBe(`${SITE}deep/page`);
});

it('keeps sites and the last address over a reload, but nobody’s password', () => {
  const { store, stored } = createStore();
  store.open('s1', 'https://me:secret@example.com/a');
  const url = 'https://example.com/';
  expect(stored()).toEqual({ list: [{ url }], cur: `${url}a` });
  const { pv } = createStore(stored());
  expect(pv()).toMatchObject({ list: [{ url }], active: 1, nextId: 2 });
  expect(pv().tabs).toEqual([{ id: 1, cur: `${url}a`, hist: [`${url}a`], hi: 0, load: 0 }]);
});

it('takes from storage only what it understands', () => {
  const list = [null, { url: 'ftp://x/' }, { url: 'HTTP://x/' }, { url: SITE, title: 7 }];
  const { pv } = createStore({ list, cur: 'javascript:alert(1)' });
  expect(pv()).toMatchObject({ list: [{ url: SITE }], tabs: [], cur: null });
  expect(createStore('no record').pv().tabs).toEqual([]);
});

it('names a tab by title, else by host', () => {
  const tab = { id: 1, cur: `${SITE}a`, hist: [], hi: 0, load: 0 };
  const labels = [
    { ...tab, title: ' Shop ' },
    { ...tab, title: ' ' },
    { ...tab, cur: null },
  ];
  expect(labels.map(previewTabLabel)).toEqual(['Shop', 'localhost:3000', '新标签页']);
});
