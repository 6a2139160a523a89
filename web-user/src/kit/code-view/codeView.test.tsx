/*
 * Tests the two line views in a page with real layout, since they measure scroll sizes and use the
 * selection and the clipboard event. The long texts exceed the 1000 lines from which LineBox draws
 * only a window, so the tests scroll to a line and wait for it to enter the page before they look
 * at it.
 */
import { act, render } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { Highlighter } from '../highlight/createHighlighter.ts';
import '../ui/theme/base.css';
import { PatchLines, type PatchLine } from './PatchLines.tsx';
import { SourceLines } from './SourceLines.tsx';

const LINE_COUNT = 50_000;
/**
 * 100 characters, fewer than the 121 of the first line, yet wider on the screen. A width taken
 * from the character count would pick the wrong line.
 */
const WIDE = `+${'茶'.repeat(100)}`;

/** Its widest line stands in the middle and is neither the longest nor in view. */
const longPatch = Array.from({ length: LINE_COUNT }, (_, index): PatchLine => {
  if (index === LINE_COUNT / 2) return { kind: 'add', text: WIDE };
  return { kind: 'ctx', text: index === 0 ? ` ${'i'.repeat(120)}` : ` line ${index + 1}` };
});

const lineIn = (box: HTMLElement, number: number) =>
  box.querySelector<HTMLElement>(`[data-line="${number}"]`);

/** Scrolls, and waits until the line is in the page. */
async function scrollTo(box: HTMLElement, top: number, line: number): Promise<void> {
  box.scrollTop = top;
  await vi.waitFor(() => expect(lineIn(box, line)).not.toBeNull());
}

it('draws a long patch around the view alone, in its full height and width', async () => {
  const { getByRole } = render(
    <div style={{ width: 400 }}>
      <PatchLines label="Diff of a.ts" lines={longPatch} />
    </div>,
  );
  const box = getByRole('region', { name: 'Diff of a.ts' });
  // Read before scrolling, while the widest line is not in the page yet, so that it can be
  // compared afterwards.
  const { scrollWidth } = box;

  // Index 25,000 has the line number 25,001 and, at 18 px a line, begins 450,000 px down.
  await scrollTo(box, (LINE_COUNT / 2) * 18, LINE_COUNT / 2 + 1);
  expect(box.querySelectorAll('[data-line]').length).toBeLessThan(100);
  // The width must not jump once the widest line is drawn; one pixel is left for rounding.
  expect(box.scrollWidth - scrollWidth).toBeLessThanOrEqual(1);
  const wide = lineIn(box, LINE_COUNT / 2 + 1);
  expect(wide?.scrollWidth).toBeLessThanOrEqual(wide?.clientWidth ?? 0);

  // The browser limits the value to the largest possible position, so this goes to the very end.
  await scrollTo(box, Number.MAX_SAFE_INTEGER, LINE_COUNT);
  const end = lineIn(box, LINE_COUNT)?.getBoundingClientRect().bottom ?? 0;
  expect(box.getBoundingClientRect().bottom - end).toBeCloseTo(6);
});

it('copies selected lines that have left the page', async () => {
  const { getByRole } = render(<PatchLines label="Diff" lines={longPatch} />);
  const box = getByRole('region');
  // In a context line the last child is the text after the sign, so offsets into it don't count
  // the sign.
  const textOf = (number: number) => lineIn(box, number)?.lastChild ?? box;

  await act(async () => {
    // Listens before the selection is made, or the event could pass unnoticed.
    const isNoted = new Promise((resolve) => {
      document.addEventListener('selectionchange', resolve, { once: true });
    });
    getSelection()?.setBaseAndExtent(textOf(2), 2, textOf(2), 3);
    await isNoted;
  });
  await scrollTo(box, 2000 * 18, 2001);
  // Works only while the line where the selection began is still in the page. LineBox keeps
  // drawing it for that reason, however far the view has moved.
  getSelection()?.extend(textOf(2001), 4);

  const clipboardData = new DataTransfer();
  box.dispatchEvent(new ClipboardEvent('copy', { bubbles: true, clipboardData }));
  const lines = clipboardData.getData('text/plain').split('\n');
  expect(lines).toHaveLength(2000);
  expect([lines[0], lines[1], lines.at(-1)]).toEqual(['ne 2', ' line 3', ' line']);
});

it('shows the beginning of a line that is too long to draw', () => {
  const { getByRole } = render(<SourceLines label="Data" text={'x'.repeat(1_000_000)} />);
  expect(getByRole('region').textContent).toBe(`${'x'.repeat(10_000)}…`);
});

it('colours the lines in view, and asks for no others', async () => {
  // Returns each requested line as one coloured piece and records the range it was asked for.
  const lines = vi.fn<Highlighter['lines']>(async (text, _lang, { start, end }) =>
    text.slice(start, end).map((line) => [[line, '#D73A49', '#F97583']]),
  );
  const text = Array.from({ length: 5000 }, (_, index) => `line ${index + 1}`).join('\r\n');
  const { getByRole } = render(
    <SourceLines label="a.ts" text={text} lang="ts" highlighter={{ lines }} />,
  );
  const box = getByRole('region');
  await vi.waitFor(() => expect(lineIn(box, 1)?.querySelector('.hl')).not.toBeNull());
  await scrollTo(box, Number.MAX_SAFE_INTEGER, 5000);
  await vi.waitFor(() => expect(lineIn(box, 5000)?.querySelector('.hl')).not.toBeNull());

  expect(lineIn(box, 5000)?.textContent).toBe('line 5000');
  // One request for the beginning and one for the end: the jump past the middle asks for nothing
  // that starts there.
  expect(lines.mock.calls.map(([, , { start }]) => start)).toEqual([0, 4900]);
});
