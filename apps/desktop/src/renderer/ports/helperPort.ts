/*
 * Wraps the host's channels for the local execution program, and derives from its status what this
 * computer can do. `helperCaps` follows the status from the start, so that a listener who joins
 * later is compared with the state of that moment.
 */
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { HelperStatus } from '@qd/core/ipc/records.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import type { Subscribe } from '@qd/core/platform/ports.ts';

export type HelperCaps = Pick<PlatformCaps, 'canRunLocal' | 'canSync' | 'canLocalFiles'>;

export function createHelperPort({ invoke, on }: DesktopBridge): HelperPort {
  return {
    status: () => invoke('helper:getStatus'),
    onStatusChanged: (listener) => on('helper:status', listener),
    restart: () => invoke('helper:restart'),
    // Without params the key is left out altogether, while `null` is passed on.
    request: (method, params) =>
      invoke('helper:request', params === undefined ? { method } : { method, params }),
    onEvent: (listener) =>
      on('helper:events', (batch) => {
        // Runs in batch order; a listener that throws stops the rest of the batch.
        for (const event of batch) listener(event);
      }),
  };
}

/** A program that is stopped or has crashed can start again; one that is missing can't. */
function canRunLocalFor({ state }: HelperStatus): boolean {
  return state !== 'unavailable';
}

export function helperCapsFor(status: HelperStatus): HelperCaps {
  const canRun = canRunLocalFor(status);
  // The three abilities stand or fall together.
  return { canRunLocal: canRun, canSync: canRun, canLocalFiles: canRun };
}

/** Tells when the computer becomes able to run sessions, or no longer is. */
export function helperCaps(helper: HelperPort, initial: HelperStatus): Subscribe<HelperCaps> {
  // Kept up to date even while nobody listens.
  let latest = canRunLocalFor(initial);
  helper.onStatusChanged((status) => {
    latest = canRunLocalFor(status);
  });

  return (listener) => {
    // Each listener has its own copy, taken when it joins. It isn't told the present state, only
    // later changes.
    let known = latest;
    return helper.onStatusChanged((status) => {
      // From `starting` to `started` nothing changes, so the listener stays quiet.
      if (canRunLocalFor(status) === known) return;
      known = !known;
      listener(helperCapsFor(status));
    });
  };
}
