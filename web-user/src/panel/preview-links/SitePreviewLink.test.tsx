/*
 * Checks a link to a served site with and without an opener above it. The opener is a mock, and
 * the notice region shares its scope "s1", so a failed opening shows up there with a button to
 * retry.
 */
import { ApiError } from '@qd/core/api/errors.ts';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { NoticeProvider, NoticeRegion } from '#app/notices/index.ts';
import { PreviewOpenProvider, type PreviewOpener } from './previewOpener.ts';
import { SitePreviewLink } from './SitePreviewLink.tsx';

const site = { projectId: 'abc', port: 3000, path: '/x/' };

it('is plain text where no preview can be opened', () => {
  const { container } = render(<SitePreviewLink {...site} />);
  expect(container.innerHTML).toBe('<span>localhost:3000/x</span>');
});

it('opens the preview, and tells on the page when that fails', async () => {
  const open = vi.fn<PreviewOpener['open']>(async () => {});
  render(
    <NoticeProvider>
      <PreviewOpenProvider value={{ open, scope: 's1' }}>
        <SitePreviewLink {...site} />
      </PreviewOpenProvider>
      <NoticeRegion scope="s1" />
    </NoticeProvider>,
  );
  const link = screen.getByRole('link', { name: 'localhost:3000/x' });
  // False means that the click's default was prevented, so the browser does not follow the local
  // address.
  expect(fireEvent.click(link)).toBe(false);
  expect(open).toHaveBeenLastCalledWith(site, { external: false });

  // Only the next call fails, so the retry succeeds.
  open.mockRejectedValueOnce(new ApiError('UNAVAILABLE', 'down', 503));
  fireEvent.click(link, { metaKey: true });
  fireEvent.click(await screen.findByRole('button', { name: /Retry|重试/ }));
  await waitFor(() => expect(open).toHaveBeenCalledTimes(3));
  // Leaves out the first, plain click. The failed call and its retry must both ask for the
  // browser, as the Meta key did.
  expect(open.mock.calls.slice(1)).toEqual([1, 2].map(() => [site, { external: true }]));
});
