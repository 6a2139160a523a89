import type { EventSource, Preventable } from './events.ts';

type PreventableEvents<Events> = {
  [Type in keyof Events]: Events[Type] extends Preventable ? Type : never;
}[keyof Events];

export interface Emitter<Events> extends EventSource<Events> {
  emit: <Type extends keyof Events>(
    type: Type,
    ...event: Events[Type] extends void ? [] : [Events[Type]]
  ) => void;
  /** Emits an event that listeners may prevent. False: one has. */
  ask: <Type extends PreventableEvents<Events>>(
    type: Type,
    details: Omit<Events[Type], 'prevent'>,
  ) => boolean;
  /** Drops every listener, for good. */
  end: () => void;
}

/** A listener that throws keeps the others from nothing; its error counts as uncaught. */
export function createEmitter<Events>(): Emitter<Events> {
  const listeners = new Map<keyof Events, Set<(event: never) => void>>();
  let isEnded = false;

  function emit(type: keyof Events, event?: unknown): void {
    // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
    for (const listener of [...(listeners.get(type) ?? [])]) {
      try {
        listener(event as never);
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  return {
    on(type, listener) {
      if (isEnded) return () => {};
      const ofType = listeners.get(type) ?? new Set();
      listeners.set(type, ofType);
      // Wrapped, so that one function may listen twice and each removal takes one away.
      const own: typeof listener = (event) => listener(event);
      ofType.add(own);
      return () => ofType.delete(own);
    },
    emit,
    ask(type, details) {
      let isPrevented = false;
      let isOver = false;
      emit(type, {
        ...details,
        prevent: () => {
          if (!isOver) isPrevented = true;
        },
      });
      isOver = true;
      return !isPrevented;
    },
    end() {
      isEnded = true;
      listeners.clear();
    },
  };
}
