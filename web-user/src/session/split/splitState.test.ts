/*
 * Checks the layout functions with panes written as short texts: `panes` turns a text into a
 * state, a function changes it, and `shown` writes the result back for comparison. Where identity
 * matters, `toBe` compares the state objects themselves. Placing, grid geometry and the reading of
 * stored layouts are covered too, without rendering anything.
 */
import { describe, expect, it } from 'vitest';
import { placeSessionInSplit } from './placeSession.ts';
import { cellRect, cellSpan, dropZoneAt, splitColumns } from './splitGeometry.ts';
import {
  closePane,
  dropSessions,
  EMPTY_SPLIT,
  followRoute,
  putInCell,
  resizeSplit,
  swapCells,
  type SplitState,
} from './splitState.ts';
import { normalizeSplitState } from './splitStorage.ts';

/** Panes as a text: `A *B -` has A, B in use, and an empty one. */
function panes(text: string): SplitState {
  const words = text.split(' ').filter(Boolean);
  const cells = words.map((word) => (word.endsWith('-') ? null : word.replace('*', '')));
  const act = Math.max(
    0,
    words.findIndex((word) => word.startsWith('*')),
  );
  return { n: cells.length, dir: 'c', cells, act };
}
function shown({ cells, act }: SplitState): string {
  return cells.map((id, index) => (index === act ? '*' : '') + (id ?? '-')).join(' ');
}

// In the third row the first two sessions, A and B, are kept; D is in use but not among them, so
// it takes the last of the two places.
it.each([
  { from: '', route: 'A', count: 2, to: '*A -' },
  { from: '', route: null, count: 2, to: '*- -' },
  { from: 'A - B C *D -', route: 'D', count: 2, to: 'A *D' },
  { from: 'A - *B', route: 'B', count: 4, to: 'A *B - -' },
  { from: 'A B *-', route: null, count: 2, to: '*A B' },
])('$count panes make of “$from” “$to”', ({ from, route, count, to }) => {
  expect(shown(resizeSplit(panes(from), count, 'c', route))).toBe(to);
});

it.each([
  { from: 'A *B', route: 'A', to: '*A B', why: 'the session has a pane' },
  { from: 'A *B', route: 'C', to: 'A *C', why: 'the pane in use takes it' },
  { from: 'A *B -', route: null, to: 'A B *-', why: 'there is room for the home page' },
  { from: 'A *B', route: null, to: 'A *-', why: 'the home page needs a pane' },
])('goes from “$from” to “$to” when $why', ({ from, route, to }) => {
  const next = followRoute(panes(from), route);
  expect(shown(next)).toBe(to);
  // Following the same route again must return the very same object, not just an equal one.
  expect(followRoute(next, route)).toBe(next);
});

// An `open` of undefined means that nothing has to be opened, whereas null would lead to the home
// page.
it.each([
  { from: 'A *B', close: 0, to: '', open: undefined, why: 'the open chat stays open' },
  { from: 'A *B', close: 1, to: '', open: 'A', why: 'the other chat is opened' },
  { from: 'A *-', close: 0, to: '', open: undefined, why: 'the home page stays' },
  {
    from: 'A *- - B',
    close: 1,
    to: 'A - *B',
    open: 'B',
    why: 'the next chat behind it is nearest',
  },
  { from: 'A B *C', close: 0, to: 'B *C', open: undefined, why: 'the one in use moves up' },
  { from: 'A *B', close: 5, to: 'A *B', open: undefined, why: 'there is no such pane' },
])('closing pane $close of “$from”: $why', ({ from, close, to, open }) => {
  const result = closePane(panes(from), close);
  expect([shown(result.state), result.open]).toEqual([to, open]);
});

describe('placing a chat', () => {
  // A pane is free when it is empty and not in use. So in the last row the empty first pane is
  // passed over, and C gets a third one at the end.
  it.each([
    { from: '*A B', id: 'B', target: { cell: 0 }, kind: 'focus', to: 'A *B' },
    { from: '*A - B', id: 'C', target: { cell: 2 }, kind: 'split', to: 'A *C B' },
    { from: '*A B', id: 'C', target: { cell: 0 }, kind: 'split', to: 'A *C B' },
    { from: '*- B', id: 'C', target: {}, kind: 'split', to: '- B *C' },
  ])('in “$from” gives “$to”', ({ from, id, target, kind, to }) => {
    const result = placeSessionInSplit(panes(from), id, target, 'A');
    expect([result.kind, shown(result.state)]).toEqual([kind, to]);
  });

  // Left and top put the chat before the open one, bottom and right after it. Top and bottom also
  // give rows, which the text can't show, so `dir` is compared as well.
  it.each([
    { route: 'A', id: 'B', zone: 'l', kind: 'split', to: '*B A', dir: 'c' },
    { route: 'A', id: 'B', zone: 'b', kind: 'split', to: 'A *B', dir: 'r' },
    { route: 'A', id: 'A', zone: 'r', kind: 'none', to: '', dir: 'c' },
    { route: null, id: 'A', zone: 'r', kind: 'open', to: '', dir: 'c' },
  ] as const)('$id beside $route at $zone: $kind', ({ route, id, zone, kind, to, dir }) => {
    const { kind: done, state } = placeSessionInSplit(EMPTY_SPLIT, id, { zone }, route);
    expect([done, shown(state), state.dir]).toEqual([kind, to, dir]);
  });
});

it('moves chats between panes and never shows one twice', () => {
  expect(shown(putInCell(panes('A *B -'), 2, 'A'))).toBe('- B *A');
  expect(shown(swapCells(panes('A *B C'), 1, 2))).toBe('A C *B');
  // B stays although it is listed, because it is in use. With C beside it, the split remains.
  expect(shown(dropSessions(panes('A *B C'), ['A', 'B']))).toBe('- *B C');
  expect(dropSessions(panes('A *B'), ['A'])).toBe(EMPTY_SPLIT);
});

it('shares a row that isn’t full, and has fewer columns where panes would get narrow', () => {
  // Each column takes 306 pixels once 12 are set aside: (929 - 12) / 306 is just under 3, and 930
  // gives exactly 3.
  const columns = [620, 624, 929, 930].map((width) => splitColumns(6, 'c', width));
  expect(columns).toEqual([1, 2, 2, 3]);
  expect([splitColumns(4, 'c', Infinity), splitColumns(2, 'r', Infinity)]).toEqual([2, 1]);
  // Three columns make six tracks, so the two panes in the last row take three each.
  expect([0, 1, 2, 3, 4].map((index) => cellSpan(5, 3, index))).toEqual([2, 2, 2, 3, 3]);
  expect(cellRect(5, 'c', 4, 1200)).toEqual({ left: 0.5, top: 0.5, width: 0.5, height: 0.5 });
  const zones = [dropZoneAt(0.1, 0.1, 800), dropZoneAt(0.5, 0.1, 800), dropZoneAt(0.5, 0.1, 400)];
  expect(zones).toEqual(['l', 't', 'r']);
});

// A number or a repeated id leaves an empty pane. `length` is a key of every array, so only the
// check for a number keeps it from passing as the pane in use.
it.each([
  { stored: { n: 4, dir: 'r', cells: ['A', 7, 'B', 'A'], act: 2 }, to: 'A - *B -' },
  { stored: { cells: ['A', 'B'], act: 'length' }, to: '*A B' },
  { stored: { cells: ['A', null] }, to: '' },
  { stored: { cells: Array.from({ length: 25 }, (_, index) => `s${index}`) }, to: '' },
  { stored: { n: 1e9, cells: ['A', 'B'] }, to: '' },
  { stored: 'nonsense', to: '' },
])('reads a stored layout as “$to”', ({ stored, to }) => {
  const state = normalizeSplitState(stored);
  expect([shown(state), state.dir]).toEqual([to, 'c']);
});
