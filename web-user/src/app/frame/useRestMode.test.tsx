/*
 * Drives `useRestMode` with window states as props and a faked clock. The hook returns nothing, so
 * its effect is read from an attribute on the root element.
 */
import type { WindowState } from '@qd/core/ipc/records.ts';
import { renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { useRestMode } from './useRestMode.ts';

const windowWith = (focused: boolean): WindowState => ({
  focused,
  maximized: false,
  fullscreen: false,
  trafficLights: null,
});
const isResting = () => document.documentElement.hasAttribute('data-qd-rest');

afterEach(() => void vi.useRealTimers());

it('rests some time after the user has gone to another window, and wakes at once', () => {
  vi.useFakeTimers();
  const { rerender, unmount } = renderHook(useRestMode, { initialProps: windowWith(false) });
  vi.advanceTimersByTime(2999);
  expect(isResting()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isResting()).toBe(true);
  rerender(windowWith(true));
  expect(isResting()).toBe(false);

  // The attribute sits on the document, which outlives the component, so unmounting in the middle
  // of a rest has to take it off.
  rerender(windowWith(false));
  vi.advanceTimersByTime(3000);
  unmount();
  expect(isResting()).toBe(false);
});
