import { createListeners } from '@qd/core/listeners.ts';

/** An event that anyone may follow. */
export interface Signal<Event> {
  emit: (event: Event) => void;
  /** Returns the removal of the listener. */
  subscribe: (listener: (event: Event) => void) => () => void;
}

/** A listener that throws keeps the later ones from hearing, and the emitter learns of it. */
export function createSignal<Event>(): Signal<Event> {
  const { emit, add } = createListeners<Event>();
  return { emit, subscribe: add };
}

/** A listener that throws disturbs nobody. */
export function createSafeSignal<Event>(): Signal<Event> {
  const { emit, subscribe } = createSignal<Event>();
  return {
    emit,
    subscribe: (listener) =>
      subscribe((event) => {
        try {
          listener(event);
        } catch {
          // The event only says that something happened; nobody waits for what listeners make of it.
        }
      }),
  };
}
