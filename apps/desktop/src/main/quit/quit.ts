import { withTimeout } from '@qd/core/timeout.ts';
import { timers } from '../timers.ts';

export interface QuitTasks {
  /** Returns the task's removal. */
  onQuit: (task: () => unknown) => () => void;
  /** Runs all tasks at once. Resolves when they are done or their time is up, and never fails. */
  runQuitTasks: (timeoutMs?: number) => Promise<void>;
}

const TIMEOUT_MS = 16_000;

/** What the app has to finish before its process ends. */
export function createQuitTasks(): QuitTasks {
  const tasks = new Set<() => unknown>();

  return {
    onQuit(task) {
      tasks.add(task);
      return () => tasks.delete(task);
    },
    async runQuitTasks(timeoutMs = TIMEOUT_MS) {
      const done = Promise.allSettled([...tasks].map(async (task) => task()));
      const tooLate = () => new Error('The quit tasks take too long.');
      // Whatever takes longer is left behind: the app ends all the same.
      await withTimeout(timers, done, timeoutMs, tooLate).catch(() => {});
    },
  };
}
