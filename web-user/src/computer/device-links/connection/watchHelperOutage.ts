import type { HelperStatus } from '@qd/core/ipc/records.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';

/** The program that works on this computer is gone: for a moment, or until the user restarts it. */
export type HelperOutage = 'down' | 'crashed' | undefined;

/** Shorter breaks never show. */
const DOWN_AFTER_MS = 600;
/** The links need a moment after the program is back. */
const UP_AFTER_MS = 3_000;

/** Tells of outages: of short ones once the program has run at all. Returns the end of it. */
export function watchHelperOutage(
  helper: Pick<HelperPort, 'status' | 'onStatusChanged'>,
  onChange: (outage: HelperOutage) => void,
): () => void {
  let outage: HelperOutage;
  let hasRun = false;
  let downTimer: ReturnType<typeof setTimeout> | undefined;
  let upTimer: ReturnType<typeof setTimeout> | undefined;

  function report(next: HelperOutage): void {
    clearTimers();
    if (next !== outage) onChange(next);
    outage = next;
  }
  function clearTimers(): void {
    clearTimeout(downTimer);
    clearTimeout(upTimer);
    downTimer = undefined;
    upTimer = undefined;
  }
  function follow({ state }: HelperStatus): void {
    if (state === 'started') {
      hasRun = true;
      clearTimeout(downTimer);
      downTimer = undefined;
      upTimer ??= setTimeout(() => report(undefined), UP_AFTER_MS);
    } else if (state === 'crashed') {
      // Also to a chat that was opened afterwards.
      report('crashed');
    } else if (state === 'unavailable') {
      // There is none to come back.
    } else if (outage) {
      report('down');
    } else if (hasRun) {
      clearTimeout(upTimer);
      upTimer = undefined;
      downTimer ??= setTimeout(() => report('down'), DOWN_AFTER_MS);
    }
  }

  let isHeard = false;
  const unsubscribe = helper.onStatusChanged((status) => {
    isHeard = true;
    follow(status);
  });
  helper.status().then(
    // What came by event is newer.
    (status) => !isHeard && follow(status),
    () => {},
  );
  return () => {
    // A late answer starts no timers.
    isHeard = true;
    unsubscribe();
    clearTimers();
  };
}
