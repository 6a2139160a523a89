import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import './theme/base.css';
import { useWideLayout } from './media.ts';

/** Style sheets know the layout by the gutter, among others. */
const gutter = () => getComputedStyle(document.documentElement).getPropertyValue('--w-gutter');

it('follows the window, as styles do, and takes a page without media queries for a narrow one', async () => {
  const { result } = renderHook(useWideLayout);
  for (const [width, height, isWide] of [
    [768, 600, true],
    [767, 600, false],
    [900, 600, true],
    // A phone on its side, and a window that is as low.
    [844, 390, false],
    [1200, 479, false],
    [1200, 480, true],
  ] as const) {
    await act(async () => page.viewport(width, height));
    await vi.waitFor(() => expect(result.current).toBe(isWide));
    expect(gutter()).toBe(isWide ? '32px' : '28px');
  }
  vi.stubGlobal('matchMedia', undefined);
  expect(renderHook(useWideLayout).result.current).toBe(false);
});
