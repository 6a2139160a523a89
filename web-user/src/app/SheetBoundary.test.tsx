/*
 * Draws a page beside a sheet whose code fails to load, and checks that a dialog takes the sheet's
 * place, that the page stays, and that the dialog can be closed.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { lazy } from 'react';
import { expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { SheetBoundary } from './SheetBoundary.tsx';

it('leaves the page below in use when a sheet can’t be loaded', async () => {
  initI18n({ initial: 'en' });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const Sheet = lazy(() => Promise.reject(new Error('Gone')));
  const close = vi.fn<() => void>();
  render(
    <>
      <p>Page</p>
      <SheetBoundary onClose={close}>
        <Sheet />
      </SheetBoundary>
    </>,
    { onCaughtError: () => {} },
  );
  // The lazy sheet suspends before it fails, so the dialog has to be waited for.
  await screen.findByRole('dialog', { name: 'This page needs a refresh' });
  screen.getByText('Page');
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(close).toHaveBeenCalledOnce();
});
