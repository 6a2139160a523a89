import type { HighlightWorker } from './liveWorker.ts';

export function startHighlightWorker(): HighlightWorker | undefined {
  if (typeof Worker === 'undefined') return undefined;
  return new Worker(new URL('./worker/highlight.worker.ts', import.meta.url), {
    type: 'module',
    name: 'qd-highlight',
  });
}
