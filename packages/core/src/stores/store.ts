import { createStore as createZustandStore } from 'zustand/vanilla';

/**
 * One piece of the app's shared state. States are never changed in place: an operation that changes
 * nothing hands back the old state object, and then nobody is told.
 */
export interface Store<State extends object> {
  getState: () => State;
  /** Merges a partial state into a new state object. */
  setState: (update: Partial<State> | ((state: State) => Partial<State>)) => void;
  /** Returns the removal of the listener. */
  subscribe: (listener: (state: State, previous: State) => void) => () => void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  const { getState, setState, subscribe } = createZustandStore<State>(() => initial);
  return { getState, setState: (update) => setState(update), subscribe };
}
