/**
 * At most one run goes on and one waits for it. Whoever asks during a run gets the one that waits,
 * since the other may have begun before the news that they ask for.
 */
export function coalesceRuns(run: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let waiting: Promise<void> | undefined;

  function start(): Promise<void> {
    waiting = undefined;
    running = run().finally(() => {
      if (!waiting) running = undefined;
    });
    return running;
  }

  return () => {
    if (!running) return start();
    waiting ??= running.then(start, start);
    return waiting;
  };
}
