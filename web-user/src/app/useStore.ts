import type { Registry } from '@qd/core/registry/index.ts';
import type { RegistryEntry } from '@qd/core/registry/entries.ts';
import type { Store } from '@qd/core/stores/store.ts';
import { useSyncExternalStore } from 'react';

type Readable<State extends object> = Pick<Store<State>, 'getState' | 'subscribe'>;

/**
 * Reads from a store, and draws again when what is read has changed. The selector returns the same
 * object as long as nothing has: a new list each time would draw forever.
 */
export function useStore<State extends object>(store: Readable<State>): State;
export function useStore<State extends object, Value>(
  store: Readable<State>,
  select: (state: State) => Value,
): Value;
export function useStore<State extends object>(
  { getState, subscribe }: Readable<State>,
  select: (state: State) => unknown = (state) => state,
): unknown {
  return useSyncExternalStore(subscribe, () => select(getState()));
}

export function useRegistryList<Entry extends RegistryEntry>({
  subscribe,
  list,
}: Registry<Entry>): readonly Entry[] {
  return useSyncExternalStore(subscribe, list);
}
