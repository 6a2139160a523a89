const MAX_STRIKES = 2;
const MAX_KEYS = 200;

export interface Strikes {
  add: (key: string) => void;
  isOut: (key: string) => boolean;
}

/** Counts how often a text has hung the worker. After the second time it isn't tried again. */
export function createStrikes(): Strikes {
  // In the order of their last strike.
  const counts = new Map<string, number>();

  return {
    add(key) {
      const count = (counts.get(key) ?? 0) + 1;
      counts.delete(key);
      counts.set(key, count);
      const [oldest] = counts.keys();
      if (counts.size > MAX_KEYS && oldest !== undefined) counts.delete(oldest);
    },
    isOut: (key) => (counts.get(key) ?? 0) >= MAX_STRIKES,
  };
}
