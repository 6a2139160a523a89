import { act, render, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { LoadingIndicator } from './LoadingIndicator.tsx';
import { cssTimeVar } from './motion.ts';
import { useDelayedFlag } from './useDelayedFlag.ts';
import { usePendingTransition } from './usePendingTransition.ts';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

it.each([
  { value: '0.35s', ms: 350 },
  { value: '120MS', ms: 120 },
  { value: ' 80 ', ms: 80 },
  { value: '.5s', ms: 500 },
  { value: '-5ms', ms: 1 },
  { value: 'auto', ms: 1 },
  { value: '1.2e3ms', ms: 1 },
  { value: '', ms: 1 },
])('a time of "$value" lasts $ms ms', ({ value, ms }) => {
  document.documentElement.style.setProperty('--tv-test', value);
  expect(cssTimeVar('--tv-test', 1)).toBe(ms);
});

it('lets the pixels turn as a wave from the middle of the left edge', () => {
  const { container } = render(<LoadingIndicator label="Loading" />);
  expect(container.firstElementChild?.className).toBe('qd-loading');
  const steps = [...container.querySelectorAll('i')].map((cell) =>
    cell.style.getPropertyValue('--tv-pixel-index'),
  );
  expect(steps.join('')).toBe('123012123');
});

it('fades words in only after they were pending', () => {
  const { result, rerender } = renderHook(usePendingTransition, { initialProps: false });
  expect(result.current).toBe('');
  rerender(true);
  expect(result.current).toBe('qd-shim qd-ct-pend');
  rerender(false);
  expect(result.current).toBe('qd-ct-in');
  act(() => void vi.advanceTimersByTime(420));
  expect(result.current).toBe('');
});

it('reports a state that has lasted, and forgets it with the state', () => {
  const { result, rerender } = renderHook((flag) => useDelayedFlag(flag, 1000), {
    initialProps: true,
  });
  act(() => void vi.advanceTimersByTime(999));
  rerender(false);
  rerender(true);
  act(() => void vi.advanceTimersByTime(999));
  expect(result.current).toBe(false);
  act(() => void vi.advanceTimersByTime(1));
  expect(result.current).toBe(true);
  rerender(false);
  expect(result.current).toBe(false);
});
