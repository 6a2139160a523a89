import type { LocalRunPort } from '@qd/core/platform/localRun.ts';
import { useEffect, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps } from '#app/platformHooks.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { useLocalRunReady } from '#computer/machines/index.ts';
import type { Host } from '../selection/index.ts';

/** Whether whole tasks of the agent can run on this computer. */
export function useCanRunHere(harness: string): boolean {
  return useLocalRunReady(useAppServices().platform.helper, useIsOfferedHere(), harness);
}

export function useIsOfferedHere(): boolean {
  const { localRun } = useAppServices().platform;
  const { canRunLocal } = useCaps();
  return canRunLocal && RELEASE_FEATURES.d1Harness && localRun?.setRunLocationChoice !== undefined;
}

/** Whether the next task does, which the app around the page learns too. */
export function useRunsHere(host: Host): boolean {
  const { localRun } = useAppServices().platform;
  const { canRunLocal } = useCaps();
  const choice = useSyncExternalStore(
    localRun?.onRunLocationChoiceChanged ?? neverChanges,
    () => localRun?.runLocationChoice() ?? 'cloud',
  );
  const isOffered = useIsOfferedHere();
  useEffect(() => {
    // Also for an agent that isn't installed here: its task goes elsewhere.
    if (isOffered) choosePlace(localRun, host);
  }, [isOffered, localRun, host]);
  return canRunLocal && choice === 'local';
}

function choosePlace(localRun: LocalRunPort | undefined, host: Host): void {
  const choice = host === 'local' ? 'local' : 'cloud';
  if (localRun?.runLocationChoice() !== choice) localRun?.setRunLocationChoice?.(choice);
}

const neverChanges = () => () => {};
