import { withTimeout } from '@qd/core/timeout.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { appDataReady } from '#app/dataOwner.ts';
import { typedOf } from '#app/typed/index.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';

/** The page goes on without what takes longer. On a busy computer a few seconds are nothing. */
const PATIENCE_MS = 20_000;

/**
 * Whether the user's texts are here, and nobody else's. What shows before would first be empty, and take
 * no letter for sure.
 */
export function useLocalData(): boolean {
  const app = useAppServices();
  const [isHere, setIsHere] = useState(false);
  useEffect(() => {
    const goOn = () => setIsHere(true);
    const data = Promise.all([appDataReady(app), typedOf(app.platform.storage).ready]);
    withTimeout(sharedScheduler(), data, PATIENCE_MS, () => new Error('No storage')).then(
      goOn,
      goOn,
    );
  }, [app]);
  return isHere;
}
