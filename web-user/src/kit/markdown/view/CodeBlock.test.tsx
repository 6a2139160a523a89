/*
 * Renders Markdown through the public components with a fake highlighter or file opener in the
 * environment. The tests follow a code block from plain to coloured, watch when colours are asked
 * for and when the request is cancelled, and check which code spans become buttons.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { HighlightLine } from '../../highlight/highlightLine.ts';
import { MarkdownBlocks, MarkdownEnvProvider, StreamingMarkdown } from '../index.ts';

const red = (text: string): HighlightLine => [[text, '#f00', '#f00']];

/**
 * Never answers by itself: each call of `code` puts its `resolve` into `answers`, so a test
 * decides when the colours come. `peekCode` gives undefined until a test sets a value, which makes
 * the block ask.
 */
function fakeHighlighter() {
  const answers: ((lines: HighlightLine[] | null) => void)[] = [];
  return {
    answers,
    peekCode: vi.fn<(code: string) => HighlightLine[] | undefined>(),
    code: vi.fn(
      (_key: string, _code: string, _lang: string) =>
        new Promise<HighlightLine[] | null>((resolve) => void answers.push(resolve)),
    ),
    cancel: vi.fn(),
  };
}

it('shows code plain until its colours come, and keeps every character', async () => {
  const highlighter = fakeHighlighter();
  const env = { highlighter };
  const { container, unmount } = render(
    <MarkdownEnvProvider value={env}>
      <MarkdownBlocks raw={'```js title\na\n\nb\n```\n\n```\nplain\n```'} />
    </MarkdownEnvProvider>,
  );
  const pre = container.querySelector('pre');
  expect(pre?.textContent).toBe('a\n\nb');
  expect(pre?.dataset.lang).toBe('js');
  // The second block names no language, so nothing is asked for it.
  expect(highlighter.code.mock.calls.map(([, code, lang]) => [code, lang])).toEqual([
    ['a\n\nb', 'js'],
  ]);

  // Three lines come back but two coloured pieces are expected, as the blank line has none.
  await act(async () => highlighter.answers[0]?.([red('a'), [], red('b')]));
  expect(pre?.querySelectorAll('.hl')).toHaveLength(2);
  expect(pre?.textContent).toBe('a\n\nb');
  // The request has been answered by now, so there is nothing left to cancel.
  unmount();
  expect(highlighter.cancel).not.toHaveBeenCalled();
});

it('asks for colours when the code is complete, takes known ones at once, and cancels', () => {
  const highlighter = fakeHighlighter();
  const show = (text: string) => (
    <MarkdownEnvProvider value={{ highlighter }}>
      <StreamingMarkdown text={text} />
    </MarkdownEnvProvider>
  );
  const { container, rerender, unmount } = render(show('```js\na'));
  expect(container.querySelector('pre')?.dataset.open).toBe('');
  expect(highlighter.code).not.toHaveBeenCalled();

  // The closing fence completes the block, and that is what sets off the request.
  rerender(show('```js\na\n```'));
  expect(container.querySelector('pre')?.dataset.open).toBeUndefined();
  expect(highlighter.code).toHaveBeenCalledOnce();
  unmount();
  // The key of the request must come back in `cancel`, or the highlighter couldn't tell which one
  // to drop.
  expect(highlighter.cancel).toHaveBeenCalledWith(highlighter.code.mock.calls[0]?.[0]);

  highlighter.peekCode.mockReturnValue([red('a')]);
  const again = render(show('```js\na\n```'));
  expect(again.container.querySelectorAll('.hl')).toHaveLength(1);
  // Still the one call from before: known colours make a second request needless.
  expect(highlighter.code).toHaveBeenCalledOnce();
});

it('opens a file that code names', () => {
  const openPath = vi.fn();
  const canOpenPath = (path: string) => path !== 'b.ts';
  render(
    <MarkdownEnvProvider value={{ openPath, canOpenPath }}>
      <MarkdownBlocks raw="`src/a.ts:3` `b.ts` `console.log` [`c.ts`](https://a.example)" />
    </MarkdownEnvProvider>,
  );
  // `getByRole` throws when it finds several, so this also shows that `b.ts`, `console.log` and
  // the code inside the link are no buttons.
  const file = screen.getByRole('button');
  expect(file.title).toBe('打开 src/a.ts');
  fireEvent.click(file);
  fireEvent.keyDown(file, { key: ' ' });
  expect(openPath.mock.calls).toEqual([['src/a.ts'], ['src/a.ts']]);
});
