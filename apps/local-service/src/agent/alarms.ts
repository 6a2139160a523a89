const DAY_MS = 24 * 60 * 60_000;

/** What is to happen at some time. */
export interface Moment {
  atMs: number;
  happens: () => void;
}

export interface AlarmsOptions {
  now: () => number;
  /** Rejects when the signal aborts. */
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
}

/** One alarm for each id. A moment that has passed happens at once. */
export function createAlarms({ now, sleep }: AlarmsOptions) {
  const waiting = new Map<string, AbortController>();

  /** Takes the place of the id's last alarm; without a moment there is none from then on. */
  function set(id: string, moment: Moment | undefined): void {
    waiting.get(id)?.abort();
    waiting.delete(id);
    if (!moment) return;

    const alarm = new AbortController();
    waiting.set(id, alarm);
    // No clock waits for weeks, so it looks daily.
    sleep(Math.min(DAY_MS, Math.max(0, moment.atMs - now())), alarm.signal).then(
      () => {
        if (moment.atMs > now()) return set(id, moment);
        waiting.delete(id);
        moment.happens();
      },
      () => undefined, // Another one took its place, or the service ends.
    );
  }

  return {
    set,
    has: (id: string) => waiting.has(id),
    close: (): void => {
      for (const alarm of waiting.values()) alarm.abort();
    },
  };
}
