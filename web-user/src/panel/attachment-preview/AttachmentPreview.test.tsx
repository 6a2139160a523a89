/*
 * Covers the preview of an attachment at two levels: the decoder alone, on raw bytes, and the
 * whole component, with the service, the platform and `fetch` replaced. `show` renders one file
 * with a prepared answer and returns the spies, from which the tests read what was requested and
 * what was handed to the browser.
 */
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { createHighlighter } from '#kit/highlight/createHighlighter.ts';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '../../testing/fakePlatform.ts';
import { AttachmentPreview } from './AttachmentPreview.tsx';
import { decodeTextPreview } from './decodeTextPreview.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const MIB = 1024 * 1024;
const bytes = (text: string) => new TextEncoder().encode(text);
/**
 * 10,000 times the letter “a”, with the byte at one index replaced.
 */
const withByte = (at: number, value: number) => new Uint8Array(10_000).fill(97).with(at, value);

// The byte 0xff never occurs in UTF-8. In the last row, one byte and 349,525 characters of three
// bytes make 1,048,576 bytes, exactly 1 MiB.
it.each([
  { why: 'a text', file: bytes('茶'), text: '茶', isTruncated: false },
  { why: 'a zero near the start', file: withByte(7999, 0), text: undefined, isTruncated: false },
  { why: 'no UTF-8', file: withByte(9000, 0xff), text: undefined, isTruncated: false },
  {
    why: 'a cut within a character',
    file: bytes(`a${'茶'.repeat(MIB)}`),
    text: `a${'茶'.repeat((MIB - 1) / 3)}`,
    isTruncated: true,
  },
])('decodes $why', ({ file, text, isTruncated }) => {
  expect(decodeTextPreview(file)).toEqual({ text, isTruncated });
});

function show(name: string, answer: Response) {
  const call = vi.fn(async () => ({ url: 'https://store/a' }));
  const openExternal = vi.fn();
  const fetched = vi.spyOn(window, 'fetch').mockResolvedValue(answer);
  // The cast allows an app that has just the two services the component reads.
  const app = { api: { call }, highlighter: createHighlighter() } as unknown as AppServices;
  render(
    <PlatformProvider platform={fakePlatform({ openExternal })}>
      <AppServicesProvider value={app}>
        <AttachmentPreview sessionId="s1" attachment={{ ref: 'att_1', name, size: 2048 }} />
      </AppServicesProvider>
    </PlatformProvider>,
  );
  return { fetched, openExternal };
}

// Four backticks would end a Markdown fence wrapped around the source, and `b = 2` would fall
// outside it.
it('shows source whole, whatever fences it holds', async () => {
  const { fetched } = show('a.py', new Response('a = 1\n````\nb = 2'));
  const source = await screen.findByLabelText('a.py', { selector: '.code-source' });
  expect(source.textContent).toContain('b = 2');
  expect(fetched.mock.calls[0]?.[1]).toMatchObject({ credentials: 'omit' });
});

it('shows a picture under a type of its own, never as the page that it may be', async () => {
  const headers = { 'content-type': 'text/html' };
  show('a.png', new Response('<script>alert(1)</script>', { headers }));
  const { src } = await screen.findByRole<HTMLImageElement>('img', { name: 'a.png' });
  // Brings back the real `fetch`, which can read the picture's object URL.
  vi.restoreAllMocks();
  expect((await fetch(src)).headers.get('content-type')).toBe('image/png');
});

it('leaves what it can’t load to the system’s browser, and the rest alone', async () => {
  const failed = show('a.txt', new Response('', { status: 403 }));
  await screen.findByText(/downloaded instead/);
  await vi.waitFor(() => expect(failed.openExternal.mock.calls).toEqual([['https://store/a']]));

  const archive = show('a.zip', new Response(''));
  await screen.findByText('This file type can’t be previewed');
  // Both renders spy on the same `window.fetch`, so the 1 is the request for `a.txt` and the
  // archive adds none. `openExternal` is new for each render.
  expect([archive.fetched.mock.calls.length, archive.openExternal.mock.calls.length]).toEqual([
    1, 0,
  ]);
});
