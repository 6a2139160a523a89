/*
 * Checks what becomes of an image in a text: a picture, a button that enlarges it, a wait, a link
 * or bare words. The tests draw Markdown through the public components and vary only the source
 * and the environment, so parsing and address checks take part.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '../../text/language.ts';
import { MarkdownBlocks, MarkdownEnvProvider, type MarkdownEnv } from '../index.ts';

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

beforeEach(() => void initI18n({ initial: 'en' }));

function show(markdown: string, env: MarkdownEnv = {}) {
  render(
    <MarkdownEnvProvider value={env}>
      <MarkdownBlocks raw={markdown} />
    </MarkdownEnvProvider>,
  );
}

it('shows an image at once, enlarges it by mouse and keyboard, and links to one that fails', () => {
  const openImage = vi.fn();
  show(`![a &amp; b](${PIXEL} "t")`, { openImage });
  const image = screen.getByRole('button', { name: 'a & b (click to enlarge)' });
  expect(image).toMatchObject({ referrerPolicy: 'no-referrer', loading: 'lazy', title: 't' });

  fireEvent.click(image);
  fireEvent.keyDown(image, { key: 'Enter' });
  expect(openImage.mock.calls).toEqual([
    [PIXEL, 'a & b'],
    [PIXEL, 'a & b'],
  ]);

  // The button goes with the image. What is left is a span and no link, because a data address is
  // not accepted as one.
  fireEvent.error(image);
  expect(screen.queryByRole('button')).toBeNull();
  expect(screen.getByText('a & b').tagName).toBe('SPAN');
});

it('leaves an image inside a link to the link', () => {
  show(`[![a](${PIXEL})](https://a.example)`, { openImage: vi.fn() });
  expect(screen.queryByRole('button')).toBeNull();
  // The failed image must leave only its words here, as a link of its own would stand inside
  // another.
  fireEvent.error(screen.getByRole('img'));
  expect(screen.getByRole('link', { name: 'a' }).innerHTML).toBe('a');
});

it('never loads one without encryption', () => {
  show('![](http://a.example/b.png)');
  expect(screen.queryByRole('img')).toBeNull();
  expect(screen.getByRole('link', { name: 'Image' })).toMatchObject({
    href: 'http://a.example/b.png',
  });
});

it('waits for a local image, and shows only what the page itself has made', async () => {
  // Keeps the resolve function of each path, so that the test decides when an answer comes.
  const answers = new Map<string, (url: string | null) => void>();
  const resolveImage = (path: string) =>
    new Promise<string | null>((resolve) => void answers.set(path, resolve));
  show('![a](a.png) ![b](b.png)', { resolveImage });
  expect(screen.getByText('a').className).toBe('md-img-wait');

  await act(async () => {
    answers.get('a.png')?.(PIXEL);
    // An answer with a remote address counts as none, so this image falls back to a link to the
    // path as it was written.
    answers.get('b.png')?.('https://evil.example/b.png');
  });
  expect(screen.getAllByRole('img')).toHaveLength(1);
  expect(screen.getByRole('link', { name: 'b' }).getAttribute('href')).toBe('b.png');
});
