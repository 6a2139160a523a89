export interface LruCacheOptions<Value> {
  maxEntries: number;
  /** The most that all entries together may take, as measured by `sizeOf`. */
  maxSize?: number;
  sizeOf?: (value: Value) => number;
}

export interface LruCache<Key, Value> {
  readonly size: number;
  /** Counts as a use of the entry. */
  get: (key: Key) => Value | undefined;
  set: (key: Key, value: Value) => void;
}

/** Keeps what was used last, and drops the rest when it gets too much. One entry always stays. */
export function createLruCache<Key, Value extends {}>({
  maxEntries,
  maxSize = Infinity,
  sizeOf = () => 0,
}: LruCacheOptions<Value>): LruCache<Key, Value> {
  // A map keeps its order of insertion: the first entry is the one unused for longest.
  const entries = new Map<Key, Value>();
  let totalSize = 0;

  function remove(key: Key): Value | undefined {
    const value = entries.get(key);
    if (value === undefined) return undefined;
    entries.delete(key);
    totalSize -= sizeOf(value);
    return value;
  }

  function add(key: Key, value: Value): void {
    entries.set(key, value);
    totalSize += sizeOf(value);
  }

  return {
    get size() {
      return entries.size;
    },
    get(key) {
      const value = remove(key);
      if (value !== undefined) add(key, value);
      return value;
    },
    set(key, value) {
      remove(key);
      add(key, value);
      for (const oldest of entries.keys()) {
        if (entries.size === 1 || (entries.size <= maxEntries && totalSize <= maxSize)) break;
        remove(oldest);
      }
    },
  };
}
