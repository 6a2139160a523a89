import { createStore as createZustandStore } from 'zustand/vanilla';

/**
 * One piece of the app's shared state. States are never changed in place, so views compare them by
 * identity, and a set that leaves every field as it is tells nobody.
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
  return {
    getState,
    setState: (update) =>
      setState((state) => {
        const fields = typeof update === 'function' ? update(state) : update;
        return hasFields(state, fields) ? state : fields;
      }),
    subscribe,
  };
}

function hasFields<State extends object>(state: State, fields: Partial<State>): boolean {
  const names = Object.keys(fields) as (keyof State)[];
  return names.every((name) => Object.is(state[name], fields[name]));
}

/** The map with one entry set; the same map when it holds the identical value. */
export function withEntry<Value>(
  map: Readonly<Record<string, Value>>,
  key: string,
  value: Value,
): Readonly<Record<string, Value>> {
  return Object.hasOwn(map, key) && map[key] === value ? map : { ...map, [key]: value };
}

/** The map without one entry; the same map when there is none. */
export function withoutEntry<Value>(
  map: Readonly<Record<string, Value>>,
  key: string,
): Readonly<Record<string, Value>> {
  if (!Object.hasOwn(map, key)) return map;
  const { [key]: _removed, ...rest } = map;
  return rest;
}
