import type { Machine } from '@qd/contracts/machine.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { createAskAgain } from '#app/services/askAgain.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';

export interface FollowMachinesOptions {
  list: (maxAgeMs?: number) => Promise<readonly Machine[]>;
  /** Without one, reading ends with the first answer. */
  intervalMs?: number;
  /** Calls back when the list can't be right any more. Returns the end of it. */
  onStale?: (readAgain: () => void) => () => void;
  onChange: (machines: readonly Machine[]) => void;
}

/**
 * Tells the list of machines, and again whenever it has changed. The first one is tried until it is
 * there: as long as it isn't, nobody may take a machine for removed. Returns the end of it.
 */
export function followMachines(options: FollowMachinesOptions): () => void {
  const { list, intervalMs, onStale, onChange } = options;
  let known: readonly Machine[] | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let readCount = 0;
  let isStopped = false;
  const again = createAskAgain(sharedScheduler(), () => void read(0));

  async function read(maxAgeMs?: number): Promise<void> {
    readCount += 1;
    const ticket = readCount;
    try {
      const machines = await list(maxAgeMs);
      // A newer reading has begun since, because this list can't be right any more.
      if (isStopped || ticket !== readCount) return;
      if (!known || !isSameList(known, machines)) onChange(machines);
      known = machines;
      again.done();
    } catch (error) {
      // The last list stays.
      if (!isStopped) again.failed(error);
    }
    readLater();
  }

  function readLater(): void {
    clearTimeout(timer);
    if (isStopped || intervalMs === undefined) return;
    timer = setTimeout(() => {
      if (document.hidden) readLater();
      else void read(intervalMs / 2);
    }, intervalMs);
  }

  void read();
  const stopHearing = onStale?.(() => void read(0));
  return () => {
    isStopped = true;
    again.done();
    stopHearing?.();
    clearTimeout(timer);
  };
}

/** A machine that is only seen again hasn't changed. */
function isSameList(a: readonly Machine[], b: readonly Machine[]): boolean {
  const withoutTime = (machine: Machine | undefined) => ({ ...machine, last_seen_at: undefined });
  return (
    a.length === b.length &&
    a.every((machine, index) => deepEqual(withoutTime(machine), withoutTime(b[index])))
  );
}
