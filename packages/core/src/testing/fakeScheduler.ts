import type { FrameHandle, IdleHandle, Scheduler, TimerHandle } from '../runtime.ts';

interface Task {
  id: number;
  dueMs: number;
  run: () => void;
}

export interface FakeScheduler extends Scheduler {
  /** Runs everything that falls due, in order, and lets promises settle after each callback. */
  advance: (ms: number) => Promise<void>;
  pendingCount: () => number;
}

/** A scheduler whose time moves only by `advance`, so that tests never wait. */
export function createFakeScheduler(startMs = 0): FakeScheduler {
  let nowMs = startMs;
  let lastId = 0;
  const tasks = new Map<number, Task>();

  function add(run: () => void, delayMs: number): number {
    lastId += 1;
    tasks.set(lastId, { id: lastId, dueMs: nowMs + Math.max(0, delayMs), run });
    return lastId;
  }

  function remove(handle: unknown): void {
    tasks.delete(handle as number);
  }

  function nextUntil(endMs: number): Task | undefined {
    return [...tasks.values()]
      .filter((task) => task.dueMs <= endMs)
      .toSorted((a, b) => a.dueMs - b.dueMs || a.id - b.id)[0];
  }

  async function advance(ms: number): Promise<void> {
    const endMs = nowMs + ms;
    await settlePromises();
    for (let task = nextUntil(endMs); task; task = nextUntil(endMs)) {
      tasks.delete(task.id);
      nowMs = task.dueMs;
      task.run();
      await settlePromises();
    }
    nowMs = endMs;
  }

  return {
    now: () => nowMs,
    setTimeout: (run, delayMs) => add(run, delayMs) as unknown as TimerHandle,
    clearTimeout: remove,
    frame: (run) => add(run, 16) as unknown as FrameHandle,
    cancelFrame: remove,
    idle: (run) => add(run, 1) as unknown as IdleHandle,
    cancelIdle: remove,
    advance,
    pendingCount: () => tasks.size,
  };
}

/** Lets chains of already resolved promises run to their end. */
export async function settlePromises(): Promise<void> {
  for (let turn = 0; turn < 50; turn += 1) await Promise.resolve();
}
