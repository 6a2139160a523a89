/*
 * Runs the annotation mode against the real stores and plays the part of the previewed page. Each
 * test starts with one open tab, feeds messages in through the bridge, and looks at the editor,
 * the draft notes, the tabs and the messages that went back. The stores outlive a single test, so
 * they are reset before each one.
 */
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import {
  MAX_ANNOTATIONS,
  previewStore,
  useAnnotationStore,
  usePreviewState,
  type AnnotateMessage,
  type PanelMessage,
} from '../model/index.ts';
import { useTypedStore } from '#app/typed/index.ts';
import { useAnnotationMode } from './useAnnotationMode.ts';

const showToast = vi.fn();
/**
 * Only the toast is provided, hence the cast.
 */
const shell = { showToast } as Partial<ShellValue> as ShellValue;

const PAGE = 'http://localhost:3000/a';
const rect = { x: 1, y: 2, w: 3, h: 4 };
/**
 * The path carries a query and a hash, so that a test can show that neither gets into a saved
 * note.
 */
const PICK: AnnotateMessage = { kind: 'annotate_pick', selector: 'h1', rect, path: '/a?token=1#x' };

/**
 * The stores are reached through hooks, so each is rendered once to get hold of it outside a
 * component.
 */
const { current: typed } = renderHook(useTypedStore).result;
const { current: annotationStore } = renderHook(useAnnotationStore).result;

beforeEach(async () => {
  showToast.mockClear();
  sessionStorage.clear();
  localStorage.clear();
  previewStore.reset();
  await typed.close();
  typed.open();
  // This is tab 1, the default of the helpers below. A tab opened later gets number 2.
  previewStore.open('s1', `${PAGE}#top`);
});

function start() {
  const leaveFullScreen = vi.fn();
  const { result } = renderHook(
    () => useAnnotationMode('s1', usePreviewState('s1').pv, leaveFullScreen),
    {
      wrapper: ({ children }) => (
        <ShellContextProvider value={shell}>{children}</ShellContextProvider>
      ),
    },
  );
  const sent: PanelMessage[] = [];
  // Looked up at each use, because a render may bring a new bridge.
  const bridge = () => result.current.bridge;
  return {
    mode: () => result.current,
    leaveFullScreen,
    /** What the page has been told since the last look. */
    sent: () => sent.splice(0).map(({ type: _type, v: _v, ...message }) => message),
    // Plays a page that has loaded: it reports that it can be annotated and hands over the
    // function by which it is told things.
    open: (tabId = 1) =>
      act(() => {
        bridge().onAnnotatable(tabId, true);
        bridge().register(tabId, (message) => sent.push(message));
      }),
    // Plays a message from the page, which is served on port 3000.
    hear: (message: AnnotateMessage, tabId = 1) =>
      act(() => bridge().onEvent(tabId, 3000, message)),
  };
}

it('writes a note on a picked element, without what the page’s address tells', () => {
  const { mode, open, hear, sent } = start();
  // Before the page is ready and the mode is on, a pick must have no effect.
  hear(PICK);
  expect(mode().editor).toBeUndefined();
  open();
  act(() => mode().setOn(true));
  // Empties the list, so that the next look shows only what the pick caused.
  sent();
  hear(PICK);
  expect(sent()).toEqual([{ kind: 'annotate_track', selector: 'h1' }]);
  act(() => mode().save('Larger'));
  const [note] = annotationStore.get('s1').draft;
  expect(note).toMatchObject({ url: PAGE, selector: 'h1', text: 'Larger', tabId: 1 });
  // Saving ends the tracking of the element, by a message without a selector, and then numbers the
  // marks from 1.
  expect(sent()).toEqual([
    { kind: 'annotate_track' },
    { kind: 'annotate_marks', marks: [{ n: 1, selector: 'h1' }] },
  ]);
});

it('backs out of one thing with each press of Escape in the page', () => {
  const { mode, open, hear, leaveFullScreen } = start();
  open();
  act(() => mode().setOn(true));
  hear(PICK);
  // Each entry holds whether the editor is open, whether the mode is on, and how often full screen
  // was left. The presses undo these in that order.
  const steps = [1, 2, 3].map(() => {
    hear({ kind: 'key', key: 'Escape' });
    return [mode().editor !== undefined, mode().on, leaveFullScreen.mock.calls.length];
  });
  expect(steps).toEqual([
    [false, true, 0],
    [false, false, 0],
    [false, false, 1],
  ]);
});

it('brings back what was typed at an element, until it is a note or discarded', () => {
  const { mode, open, hear } = start();
  open();
  act(() => mode().setOn(true));
  // Picks an element and returns the text its editor starts with, or undefined if none opens.
  const textAt = (selector: string) => {
    hear({ ...PICK, selector } as AnnotateMessage);
    return mode().editor?.text;
  };
  textAt('h1');
  act(() => mode().write('Larger'));
  // The picks run from left to right: "h2" starts empty, and going back to "h1" finds the unsaved
  // text again.
  expect([textAt('h2'), textAt('h1')]).toEqual(['', 'Larger']);
  // Escape closes the editor but keeps the text, unlike saving or discarding.
  hear({ kind: 'key', key: 'Escape' });
  expect(textAt('h1')).toBe('Larger');
  act(() => mode().save('Larger'));
  expect(textAt('h1')).toBe('');
  act(() => mode().write('Or smaller'));
  act(() => mode().discard());
  expect(textAt('h1')).toBe('');
});

it('takes no more notes than fit into a message', () => {
  const { mode, open, hear } = start();
  // Fills the draft up to its limit, so the pick below would be one too many.
  for (let n = 0; n < MAX_ANNOTATIONS; n += 1) {
    annotationStore.add('s1', { url: PAGE, selector: `#e${n}`, text: 'x' });
  }
  open();
  act(() => mode().setOn(true));
  hear(PICK);
  // No editor opens, and a toast tells the user why nothing happened.
  expect([mode().editor, showToast.mock.calls.length]).toEqual([undefined, 1]);
});

it('opens the page of a note that somebody asks to edit, and waits for its element', () => {
  annotationStore.add('s1', { url: 'http://localhost:4000/b', selector: 'h2', text: 'Old' });
  const { mode, open, hear, sent } = start();
  act(() => annotationStore.edit('s1', annotationStore.get('s1').draft[0]!.id));
  // The note belongs to another address than the open tab, so a second tab is opened and made
  // active.
  expect(previewStore.get('s1').pv).toMatchObject({ cur: 'http://localhost:4000/b', active: 2 });
  // The request to focus the element can go out only once this page is there to receive it.
  open(2);
  expect(sent()).toContainEqual({ kind: 'annotate_focus', selector: 'h2' });
  // The editor needs the element's rectangle, so it opens with this answer. The mode has been
  // switched on along the way.
  hear({ kind: 'annotate_rect', selector: 'h2', rect }, 2);
  expect([mode().editor?.text, mode().on]).toEqual(['Old', true]);
});

it('keeps what was written on a note that has been sent meanwhile, for the next message', () => {
  annotationStore.add('s1', { url: PAGE, selector: 'h1', label: 'h1', text: 'Old' });
  const { mode, open, hear } = start();
  open();
  const { id } = annotationStore.get('s1').draft[0]!;
  // The mark is numbered as on the page, from 1, and stands for the first draft note.
  hear({ kind: 'annotate_mark', n: 1 });
  hear({ kind: 'annotate_rect', selector: 'h1', rect });
  // Removes the note while its editor is open, as happens when it is sent.
  act(() => annotationStore.remove('s1', id));
  // There is no note left to change, so saving adds a new one with the same address, selector and
  // label.
  act(() => mode().save('New'));
  expect(annotationStore.get('s1').draft).toMatchObject([
    { url: PAGE, selector: 'h1', label: 'h1', text: 'New' },
  ]);
});

it('opens a page that leads elsewhere only once, and says that the element is gone', () => {
  annotationStore.add('s1', { url: 'http://localhost:4000/b', selector: 'h2', text: 'Old' });
  start();
  act(() => annotationStore.edit('s1', annotationStore.get('s1').draft[0]!.id));
  // The new tab ends up at another page than the note's. Opening the address again could go on
  // without end, so the edit is given up and the tab count stays at 2.
  act(() => previewStore.navigated('s1', 2, 'http://localhost:4000/login'));
  expect([previewStore.get('s1').pv.tabs.length, annotationStore.get('s1').editing]).toEqual([
    2,
    null,
  ]);
  expect(showToast).toHaveBeenCalledTimes(1);
});

it('opens a tab for a page that asks for a window, but not one after the other', () => {
  const { hear } = start();
  // The requests follow each other directly, so only the first gets a tab. Its path is joined to
  // the address of port 3000.
  for (const n of [1, 2, 3]) hear({ kind: 'open_window', path: `/${n}` });
  expect(previewStore.get('s1').pv.tabs.map(({ cur }) => cur)).toEqual([
    `${PAGE}#top`,
    'http://localhost:3000/1',
  ]);
});
