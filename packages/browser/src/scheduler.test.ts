import { expect, it, vi } from 'vitest';
import { createBrowserScheduler } from './scheduler.ts';

it('runs all that waits for a frame in one go, but for what is cancelled meanwhile', () => {
  const callbacks: (() => void)[] = [];
  const reportError = vi.fn();
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => callbacks.push(run));
  vi.stubGlobal('reportError', reportError);
  const { frame, cancelFrame } = createBrowserScheduler();
  const order: string[] = [];

  cancelFrame(frame(() => order.push('cancelled before')));
  frame(() => {
    order.push('first');
    cancelFrame(late);
    frame(() => order.push('next frame'));
    throw new Error('Broken');
  });
  const late = frame(() => order.push('cancelled meanwhile'));
  frame(() => order.push('last'));

  for (const run of callbacks.splice(0)) run();
  expect(order).toEqual(['first', 'last']);
  expect(reportError).toHaveBeenCalledExactlyOnceWith(new Error('Broken'));
  for (const run of callbacks.splice(0)) run();
  expect(order).toEqual(['first', 'last', 'next frame']);
});
