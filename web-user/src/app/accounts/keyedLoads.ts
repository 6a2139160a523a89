/** One kind of data under one key: how it is loaded and where it is kept. */
export interface Load<Value> {
  /** Names the data among all that one loader keeps. */
  key: string;
  /** What is kept, if it can still be served. Asked only while nothing newer is known. */
  kept: () => Value | undefined;
  request: () => Promise<Value>;
  keep: (value: Value) => void;
  /** What callers get who still wait when the user signs out. May fail. */
  afterSignOut: () => Value;
}

/**
 * What is known of one key. Whatever makes its data old raises the generation; only the request of
 * the latest generation may write, and callers of an older one are handed the newer answer.
 */
interface KeyState {
  generation: number;
  /** Of the kept value. */
  keptGeneration?: number;
  request?: { generation: number; promise: Promise<unknown> };
}

/** Loads by key: callers share requests, and no answer that has gone out of date is ever kept. */
export function createKeyedLoads({ isSignedOut }: { isSignedOut: () => boolean }) {
  const states = new Map<string, KeyState>();

  function stateOf(key: string): KeyState {
    const known = states.get(key);
    if (known) return known;
    const created: KeyState = { generation: 0 };
    states.set(key, created);
    return created;
  }

  async function run<Value>(load: Load<Value>, { force = false } = {}): Promise<Value> {
    const state = stateOf(load.key);
    if (force) state.generation += 1;
    const { generation, request } = state;
    if (!force) {
      const kept = state.keptGeneration === generation ? load.kept() : undefined;
      if (kept !== undefined) return kept;
      if (request?.generation === generation) return request.promise as Promise<Value>;
    }

    const promise = start(load, state);
    state.request = { generation, promise };
    const forget = () => {
      if (state.request?.promise === promise) state.request = undefined;
    };
    promise.then(forget, forget);
    return promise;
  }

  async function start<Value>(load: Load<Value>, state: KeyState): Promise<Value> {
    const { generation } = state;
    const isOld = () => state.generation !== generation;
    try {
      const value = await load.request();
      if (!isOld()) {
        state.keptGeneration = generation;
        load.keep(value);
        return value;
      }
    } catch (error) {
      if (!isOld()) throw error;
    }
    return isSignedOut() ? load.afterSignOut() : run(load);
  }

  return {
    run,
    /** What is kept under these keys, and what is on its way, counts no more. */
    expire(isMeant: (key: string) => boolean = () => true): void {
      for (const [key, state] of states) if (isMeant(key)) state.generation += 1;
    },
    /** The value was just kept by somebody else: requests on their way are older than it. */
    confirm(key: string): void {
      const state = stateOf(key);
      state.generation += 1;
      state.keptGeneration = state.generation;
    },
  };
}
