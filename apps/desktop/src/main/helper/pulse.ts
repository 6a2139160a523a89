import type { TimerHandle } from '@qd/core/runtime.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import { timers } from '../timers.ts';

const PING_EVERY_MS = 15_000;
const ANSWER_WITHIN_MS = 10_000;
/** One may run out while the computer sleeps. */
const MISSED_LIMIT = 2;

/**
 * Asks a program again and again whether it still answers; a refusal will do. `onLost` is called once,
 * when it doesn't. Returns the undo.
 */
export function watchPulse(ping: () => Promise<unknown>, onLost: () => void): () => void {
  let timer: TimerHandle | undefined;
  let missed = 0;
  let isOver = false;

  async function check(): Promise<void> {
    const answer = ping().catch(() => {});
    const isThere = await withTimeout(timers, answer, ANSWER_WITHIN_MS, () => new Error()).then(
      () => true,
      () => false,
    );
    if (isOver) return;
    missed = isThere ? 0 : missed + 1;
    if (missed === MISSED_LIMIT) return onLost();
    wait();
  }
  function wait(): void {
    timer = timers.setTimeout(() => void check(), PING_EVERY_MS);
  }

  wait();
  return () => {
    isOver = true;
    timers.clearTimeout(timer);
  };
}
