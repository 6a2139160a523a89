/*
 * Checks the two ways to a preview: the cards below a text and the click handlers for links. Both
 * reach the `open` function that the provider hands down, so the tests put a mock there and
 * compare the target and the `external` flag it receives.
 */
import { fireEvent, render, renderHook, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { PreviewLinkCards } from './PreviewLinkCards.tsx';
import {
  PreviewOpenProvider,
  useLocalAddressClick,
  usePreviewLinkClick,
  type PreviewOpener,
} from './previewOpener.ts';

initI18n({ initial: 'en' });

function setUp() {
  // Each test gets its own mock, so calls don't add up between tests.
  const open = vi.fn<PreviewOpener['open']>(async () => {});
  const wrapper = ({ children }: { children: ReactNode }) => (
    <PreviewOpenProvider value={{ open, scope: 's1' }}>{children}</PreviewOpenProvider>
  );
  return { open, wrapper };
}

it('offers each site of an answer, in the app and in the browser', () => {
  const { open, wrapper } = setUp();
  // One link in Markdown with path and title, and one bare address with only a port.
  const text = '[Shop](/p/abc/preview?port=3000&path=/new&title=Shop)\n/p/abc/preview?port=4000';
  render(<PreviewLinkCards text={text} />, { wrapper });
  // Without a title the card is named after its port.
  screen.getByText('Preview :4000');
  const site = { projectId: 'abc', port: 3000, path: '/new', title: 'Shop' };
  fireEvent.click(screen.getAllByRole('button', { name: 'Preview' })[0]!);
  fireEvent.click(screen.getAllByRole('button', { name: 'Open in browser' })[0]!);
  // A plain click holds neither Meta nor Ctrl, so the first button passes external as false.
  expect(open.mock.calls).toEqual([
    [site, { external: false }],
    [site, { external: true }],
  ]);
});

it('takes over the links that lead to a preview, and no others', () => {
  const { open, wrapper } = setUp();
  const { result } = renderHook(() => [usePreviewLinkClick(), useLocalAddressClick()] as const, {
    wrapper,
  });
  const [previewLink, localAddress] = result.current;
  expect(previewLink('/p/abc/preview?port=3000', true)).toBe(true);
  expect(localAddress('http://localhost:5173/a', false)).toBe(true);
  expect(previewLink('http://localhost:5173/a', false)).toBe(false);
  expect(localAddress('https://site.example/', false)).toBe(false);
  // The second argument of each handler arrives as `external`. A missing path becomes '/', and a
  // local address carries no project.
  expect(open.mock.calls).toEqual([
    [{ projectId: 'abc', port: 3000, path: '/' }, { external: true }],
    [{ port: 5173, path: '/a' }, { external: false }],
  ]);
  // Rendered without the provider there is nothing to open with, so even a preview link is left
  // alone.
  expect(renderHook(usePreviewLinkClick).result.current('/p/abc/preview?port=1', false)).toBe(
    false,
  );
});
