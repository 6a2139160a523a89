/** A clock that only `advance` moves, with sleepers that wake in order. */
export function createFakeClock(startMs: number) {
  let nowMs = startMs;
  const sleepers = new Set<{ atMs: number; wake: () => void }>();

  function sleep(ms: number, signal: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      const sleeper = { atMs: nowMs + ms, wake: resolve };
      sleepers.add(sleeper);
      signal.addEventListener('abort', () => {
        sleepers.delete(sleeper);
        reject(signal.reason as Error);
      });
    });
  }

  async function advance(ms: number): Promise<void> {
    const endMs = nowMs + ms;
    for (let next = nextUntil(endMs); next; next = nextUntil(endMs)) {
      sleepers.delete(next);
      nowMs = next.atMs;
      next.wake();
      await settle();
    }
    nowMs = endMs;
  }

  function nextUntil(endMs: number) {
    return [...sleepers].filter(({ atMs }) => atMs <= endMs).toSorted((a, b) => a.atMs - b.atMs)[0];
  }

  return { now: () => nowMs, sleep, advance, hasSleepers: () => sleepers.size > 0 };
}

/** Lets everything run that waits for promises alone. */
export function settle(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}
