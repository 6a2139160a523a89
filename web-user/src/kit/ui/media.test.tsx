import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { useWideLayout } from './media.ts';

it('follows the window’s width, and takes a page without media queries for a narrow one', async () => {
  const { result } = renderHook(useWideLayout);
  for (const [width, isWide] of [
    [768, true],
    [767, false],
    [900, true],
  ] as const) {
    await act(async () => page.viewport(width, 600));
    await vi.waitFor(() => expect(result.current).toBe(isWide));
  }
  vi.stubGlobal('matchMedia', undefined);
  expect(renderHook(useWideLayout).result.current).toBe(false);
});
