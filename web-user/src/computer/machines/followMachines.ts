import type { Machine } from '@qd/contracts/machine.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';

/** Between tries to read the first list, twice as long each time. */
const FIRST_RETRY_MS = 2_000;
const LAST_RETRY_MS = 30_000;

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
  let retryMs = FIRST_RETRY_MS;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let readCount = 0;
  let isStopped = false;

  async function read(maxAgeMs?: number): Promise<void> {
    readCount += 1;
    const ticket = readCount;
    try {
      const machines = await list(maxAgeMs);
      // A newer reading has begun since, because this list can't be right any more.
      if (isStopped || ticket !== readCount) return;
      if (!known || !isSameList(known, machines)) onChange(machines);
      known = machines;
    } catch {
      // The last list stays.
    }
    readLater();
  }

  function readLater(): void {
    const waitMs = known ? intervalMs : retryMs;
    clearTimeout(timer);
    if (isStopped || waitMs === undefined) return;
    if (!known) retryMs = Math.min(retryMs * 2, LAST_RETRY_MS);
    timer = setTimeout(() => {
      if (document.hidden) readLater();
      else void read(known && intervalMs && intervalMs / 2);
    }, waitMs);
  }

  void read();
  const stopHearing = onStale?.(() => void read(0));
  return () => {
    isStopped = true;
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
