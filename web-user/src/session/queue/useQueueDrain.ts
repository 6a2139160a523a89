import type { QueuedMessage } from '@qd/contracts/events.ts';
import { useEffect, useRef } from 'react';
import { sessionViewTexts } from '#app/sessions/index.ts';
import { translate } from '#kit/text/language.ts';
import type { QueueOpResult } from './queueActions.ts';

/** The service holds the queue soon after a stop. What is held later was meant to be. */
export const QUEUE_DRAIN_WINDOW_MS = 10_000;

/**
 * Who stops a turn wants the next message to go on, but the service holds the queue then. So it is
 * sent on, once for each stop. `stopDrains` counts these.
 */
export function useQueueDrain(
  stopDrains: number,
  items: readonly QueuedMessage[],
  resumeAll: () => Promise<QueueOpResult>,
  showToast: (text: string) => void,
): void {
  const stop = useRef({ count: 0, atMs: -Infinity });

  useEffect(() => {
    if (stopDrains > stop.current.count) stop.current.atMs = Date.now();
    stop.current.count = stopDrains;

    const isRecent = Date.now() - stop.current.atMs <= QUEUE_DRAIN_WINDOW_MS;
    if (!isRecent || !items.some(({ state }) => state === 'paused')) return;
    stop.current.atMs = -Infinity;
    void resumeAll().then((result) => {
      if (result.ok) return;
      const { drainSent, drainFailed } = sessionViewTexts;
      showToast(
        result.gone
          ? translate(drainSent)
          : translate(drainFailed, { err: translate(result.error) }),
      );
    });
  }, [stopDrains, items, resumeAll, showToast]);
}
