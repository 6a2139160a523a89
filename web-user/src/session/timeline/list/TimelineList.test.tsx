import { createRowsStore, setSessionRows } from '@qd/core/stores/rows.ts';
import { createStreamingStore } from '@qd/core/stores/streaming.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { createRef, useState } from 'react';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { RowProps } from '../rows/rowRenderer.ts';
import { sessionStream } from '../stream/streamSource.ts';
import { createSizeCache } from './sizeCache.ts';
import type { TimelineHandle } from './timelineHandle.ts';
import { TimelineList, type TimelineListProps } from './TimelineList.tsx';

/** Rows whose text is their height. */
const rowsFrom = (from: number, count: number, height = 50) =>
  Array.from({ length: count }, (_, at): TimelineRow => {
    const seq = from + at;
    return { key: `r${seq}`, kind: 'user', turnId: '1', seq, text: String(height) };
  });

const renderers = {
  user: ({ row }: RowProps<'user'>) => <div style={{ height: Number(row.text) }}>{row.key}</div>,
};

function openList(initial: Partial<TimelineListProps>, store = createRowsStore()) {
  setSessionRows(store, 's1', []);
  const handle = createRef<TimelineHandle>();
  const list = (props: Partial<TimelineListProps>) => (
    <div style={{ display: 'flex', width: 800, height: 600 }}>
      <TimelineList
        ref={handle}
        listId="s1"
        rows={[]}
        sizes={createSizeCache(store, 's1')}
        renderers={renderers}
        {...props}
      />
    </div>
  );
  const { rerender, unmount } = render(list(initial));
  const element = () => handle.current?.scrollElement as HTMLElement;
  return {
    store,
    handle,
    unmount,
    element,
    show: (props: Partial<TimelineListProps>) => rerender(list(props)),
    gap: () => element().scrollHeight - element().scrollTop - element().clientHeight,
    /** Where a row stands in the view. */
    top: (key: string | undefined) =>
      document.querySelector(`[data-key="${key}"]`)?.getBoundingClientRect().top,
    keys: () => [...document.querySelectorAll<HTMLElement>('.tl-item')].map((i) => i.dataset.key),
  };
}

const frames = async (count: number) => {
  for (let n = 0; n < count; n += 1) {
    await act(() => new Promise((resolve) => requestAnimationFrame(resolve)));
  }
};

async function scrollTo(element: HTMLElement, top: number) {
  element.scrollTop = top;
  await frames(3);
}

it('opens at its end with few rows in the page, and the next time at the heights of the last', async () => {
  const list = openList({ rows: rowsFrom(0, 5000) });
  expect(list.gap()).toBe(0);
  expect(list.keys().length).toBeLessThan(15);
  await frames(3);
  expect(list.gap()).toBe(0);
  expect(list.keys().length).toBeLessThan(30);

  const height = list.element().scrollHeight;
  list.unmount();
  const again = openList({ rows: rowsFrom(0, 5000) }, list.store);
  expect(again.element().scrollHeight).toBe(height);
});

it('follows its end until the user scrolls more than 80 px away from it', async () => {
  const list = openList({ rows: rowsFrom(0, 100) });
  await frames(3);
  await scrollTo(list.element(), list.element().scrollTop - 50);
  list.show({ rows: rowsFrom(0, 110) });
  await frames(3);
  expect(list.gap()).toBe(0);

  await scrollTo(list.element(), list.element().scrollTop - 100);
  const top = list.top('r100');
  list.show({ rows: rowsFrom(0, 120) });
  await frames(3);
  expect(list.top('r100')).toBe(top);

  await scrollTo(list.element(), list.element().scrollHeight);
  list.show({ rows: rowsFrom(0, 130) });
  await frames(3);
  expect(list.gap()).toBe(0);
});

it.each([1500, 0])(
  'keeps in place what is read at %i px while rows come and change',
  async (at) => {
    const rows = rowsFrom(1000, 100);
    const list = openList({ rows });
    await frames(3);
    await scrollTo(list.element(), at);
    const reading = list.keys().find((key) => Number(list.top(key)) >= 0) ?? '';
    const top = list.top(reading);

    const older = [...rowsFrom(800, 200, 30), ...rows];
    const grown = older.with(190, { ...older[190], text: '300' } as TimelineRow);
    for (const next of [older, grown, grown.slice(0, -3)]) {
      list.show({ rows: next });
      await frames(4);
      expect(list.top(reading)).toBe(top);
    }
  },
);

it('keeps the row with the focus in the page, so that keys go on scrolling', async () => {
  const focusable = {
    user: ({ row }: RowProps<'user'>) => <button style={{ height: 50 }}>{row.key}</button>,
  };
  const { element, keys } = openList({ rows: rowsFrom(1, 1000), renderers: focusable });
  await frames(3);
  const button = screen.getByRole('button', { name: 'r1000' });
  act(() => button.focus());
  element().scrollTop = 5000;
  await frames(3);
  expect(keys()).not.toContain('r999');
  expect(document.activeElement).toBe(button);

  // What the user types into a dialog of the row would go with it.
  const dialog = document.body.appendChild(document.createElement('dialog'));
  dialog.append(document.createElement('input'));
  act(() => dialog.showModal());
  element().scrollTop = 1000;
  await frames(3);
  expect(keys()).toContain('r1000');
  dialog.remove();
});

it.each([
  { chat: 'fits the view', count: 6, slides: 'answer', row: 'r6', by: -150, still: 'r1' },
  { chat: 'is at its end', count: 20, slides: 'question', row: 'r16', by: 150, still: 'r20' },
])('lets the $slides slide when steps fold away in a chat that $chat', async (fold) => {
  const { style } = document.documentElement;
  style.setProperty('--tv-duration-moderate', '250ms');
  onTestFinished(() => void style.removeProperty('--tv-duration-moderate'));
  const rows = rowsFrom(1, fold.count);
  const { show, top } = openList({ rows });
  await frames(3);
  const [before = NaN, stillBefore] = [top(fold.row), top(fold.still)];
  show({ rows: rows.toSpliced(fold.count - 4, 3) });
  expect(top(fold.row)).toBe(before);
  await vi.waitFor(() => expect(top(fold.row)).toBe(before + fold.by));
  expect(top(fold.still)).toBe(stillBefore);
});

it('goes to the row before when what is read folds away', async () => {
  const rows = rowsFrom(0, 200);
  const list = openList({ rows });
  await frames(3);
  list.handle.current?.scrollToSeq(60);
  await frames(4);
  list.show({ rows: rows.toSpliced(41, 50) });
  await frames(4);
  expect(list.top('r40')).toBe(0);
});

it('jumps to a row that is not in the page, and stays there', async () => {
  const rows = rowsFrom(0, 1000);
  const list = openList({ rows });
  await frames(3);
  expect(list.handle.current?.scrollToSeq(300)).toBe(true);
  await frames(2);
  list.show({ rows: rows.with(999, { ...rows[999], text: '900' } as TimelineRow) });
  await frames(4);
  expect(list.top('r300')).toBe(0);
  expect(list.handle.current?.scrollToKey('r2000')).toBe(false);

  // A row on the last screen is in view already, so the list goes on following.
  list.show({ rows });
  list.handle.current?.scrollToEnd();
  await frames(4);
  expect(list.handle.current?.scrollToKey('r998')).toBe(true);
  await frames(4);
  list.show({ rows: rowsFrom(0, 1010) });
  await frames(3);
  expect(list.gap()).toBe(0);
});

it('arrives at the row to which it jumps when older rows come meanwhile', async () => {
  const list = openList({ rows: rowsFrom(1000, 200) });
  await frames(3);
  list.handle.current?.scrollToSeq(1001);
  list.show({ rows: rowsFrom(900, 300) });
  await frames(6);
  expect(list.top('r1001')).toBe(0);
});

it('leaves what the user opens at its place, also at the end', async () => {
  function Opening({ row }: RowProps<'user'>) {
    const [open, setOpen] = useState(false);
    return (
      <button
        type="button"
        aria-expanded={open}
        style={{ display: 'block', height: open ? 400 : 50 }}
        onClick={() => setOpen(!open)}
      >
        {row.key}
      </button>
    );
  }
  const list = openList({ rows: rowsFrom(0, 100), renderers: { user: Opening } });
  await frames(15);
  const top = list.top('r97');
  fireEvent.click(screen.getByRole('button', { name: 'r97' }));
  await frames(4);
  expect(list.top('r97')).toBe(top);

  fireEvent.click(screen.getByRole('button', { name: 'r97' }));
  await act(() => new Promise((resolve) => setTimeout(resolve, 600)));
  list.show({ rows: rowsFrom(0, 110), renderers: { user: Opening } });
  await frames(4);
  expect(list.gap()).toBe(0);
});

it('leaves the field in which the user writes at its place while more arrives', async () => {
  const Writing = ({ row }: RowProps<'user'>) => <textarea aria-label={row.key} rows={2} />;
  const list = openList({ rows: rowsFrom(0, 100), renderers: { user: Writing } });
  await frames(15);
  const field = screen.getByRole('textbox', { name: 'r99' });
  act(() => field.focus());
  await frames(4);
  const top = list.top('r99');
  list.show({ rows: rowsFrom(0, 110), renderers: { user: Writing } });
  await frames(4);
  expect(list.top('r99')).toBe(top);

  act(() => field.blur());
  await scrollTo(list.element(), list.element().scrollHeight);
  list.show({ rows: rowsFrom(0, 120), renderers: { user: Writing } });
  await frames(4);
  expect(list.gap()).toBe(0);
});

it('keeps the end in view when the window gets smaller', async () => {
  const list = openList({ rows: rowsFrom(0, 100) });
  await frames(3);
  (list.element().parentElement as HTMLElement).style.height = '300px';
  await frames(3);
  expect(list.gap()).toBe(0);
});

it('shows what is written behind the stored rows, keeps it in the page and then gives it its row', async () => {
  const streaming = createStreamingStore();
  const stream = sessionStream(streaming, 's1');
  const write = (text: string) =>
    act(() => {
      const answers = { m1: { messageId: 'm1', text } };
      const state = { turnId: '1', answers, thinking: {}, order: ['m1'] };
      streaming.setState({ bySession: { s1: state } });
    });

  const after = rowsFrom(2000, 1);
  const rows = rowsFrom(0, 500);
  const list = openList({ rows, stream, after, tail: <p>Working</p> });
  write('Hello');
  await frames(3);
  expect(list.keys().slice(-4)).toEqual(['r499', '1:answerChunk:m1#0', 'tail', 'r2000']);
  write('Hello\n\nWorld '.repeat(50));
  await frames(2);
  expect(list.gap()).toBe(0);

  await scrollTo(list.element(), 0);
  expect(list.keys()).toEqual(expect.arrayContaining(['r0', '1:answerChunk:m1#0', 'tail']));
  expect(list.keys()).not.toContain('r499');

  const stored = {
    key: '1:answerChunk:m1#0',
    kind: 'user',
    turnId: '1',
    text: '50',
  } as TimelineRow;
  list.show({ rows: [...rows, stored], stream });
  list.handle.current?.scrollToEnd();
  await frames(4);
  expect(list.keys().filter((key) => key === stored.key)).toHaveLength(1);
  expect(document.querySelector('[data-streaming]')).toBeNull();
});

it('keeps the elements of an answer when it is stored', async () => {
  const streaming = createStreamingStore();
  const stream = sessionStream(streaming, 's1');
  const markdown = 'All is **well**.\n\nSee [the report](https://example.com).';
  const answers = { m1: { messageId: 'm1', text: markdown } };
  const bySession = { s1: { turnId: '1', answers, thinking: {}, order: ['m1'] } };
  streaming.setState({ bySession });
  const rows = rowsFrom(0, 3);
  const list = openList({ rows, stream });
  await frames(3);
  const elements = [...list.element().querySelectorAll('.tl-answer, .tl-answer *')];

  const place = { key: '1:answerChunk:m1#0', kind: 'answerChunk', turnId: '1', messageId: 'm1' };
  const stored = { ...place, index: 0, markdown, hash: '', last: true } as TimelineRow;
  list.show({ rows: [...rows, stored], stream });
  await frames(2);
  act(() => streaming.setState({ bySession: {} }));
  expect([...list.element().querySelectorAll('.tl-answer, .tl-answer *')]).toEqual(elements);
  expect(elements[0]?.textContent).toBe('All is well.See the report.');
});

it('shows no line of its own for a thought that the one before it is about to take in', async () => {
  const streaming = createStreamingStore();
  const stream = sessionStream(streaming, 's1');
  const think = (messageId: string, ended?: { ended: true }) => {
    const thinking = { messageId, text: 'Why?', startedAt: 0, durationMs: 4000, ...ended };
    const state = {
      turnId: '1',
      answers: {},
      thinking: { [messageId]: thinking },
      order: [messageId],
    };
    act(() => streaming.setState({ bySession: { s1: state } }));
  };
  const thought = {
    ...{ key: '1:thinking:m1', kind: 'thinking', turnId: '1', messageId: 'm1' },
    ...{ text: 'How?', durationMs: 5000 },
  } as TimelineRow;
  const list = openList({ rows: [...rowsFrom(0, 3), thought], stream });
  const rowOf = (id: string) =>
    list.element().querySelector<HTMLElement>(`[data-key="1:thinking:${id}"]`)!;

  think('m2');
  await frames(3);
  expect(rowOf('m2').textContent).toBe('Why?');
  think('m2', { ended: true });
  await frames(3);
  expect(rowOf('m2').offsetHeight).toBe(0);

  list.show({ rows: rowsFrom(0, 3), stream });
  await frames(3);
  expect(rowOf('m2').offsetHeight).toBeGreaterThan(0);
});
