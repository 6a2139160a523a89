export interface Listeners<Value> {
  readonly size: number;
  /** Returns the removal of the listener. */
  add: (listener: (value: Value) => void) => () => void;
  /** Calls the listeners of this moment in their order; one removed meanwhile is still called. */
  emit: (value: Value) => void;
}

export function createListeners<Value>(): Listeners<Value> {
  const listeners = new Set<(value: Value) => void>();
  return {
    get size() {
      return listeners.size;
    },
    add(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    emit(value) {
      // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
      for (const listener of [...listeners]) listener(value);
    },
  };
}
