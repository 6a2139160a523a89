import { EventEmitter, once } from 'node:events';

/** Runs a task as soon as there is a place for it. Null: cancelled before that. */
export type InPlace = <Result>(
  signal: AbortSignal,
  task: () => Promise<Result>,
) => Promise<Result | null>;

/** Lets a number of tasks run at once. The others wait. */
export function createPlaces(count: number): InPlace {
  const changes = new EventEmitter().setMaxListeners(0);
  let free = count;

  return async (signal, task) => {
    // Waiting fails when the caller gives up, which both checks see.
    while (free === 0 && !signal.aborted) await once(changes, 'free', { signal }).catch(() => {});
    if (signal.aborted) return null;
    free -= 1;
    try {
      return await task();
    } finally {
      free += 1;
      changes.emit('free');
    }
  };
}
