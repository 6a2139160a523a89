import { useEffect, useState } from 'react';
import { useLatest } from '#kit/ui/index.ts';

/**
 * Loads while that is wanted, and again whenever `version` changes. What was loaded last stays, also
 * when a later load fails.
 */
export function useLoadedWhile<Data>(
  isWanted: boolean,
  version: unknown,
  load: () => Promise<Data>,
): Data | undefined {
  const [data, setData] = useState<Data>();
  const latestLoad = useLatest(load);
  useEffect(() => {
    if (!isWanted) return undefined;
    let isCurrent = true;
    latestLoad.current().then(
      (loaded) => isCurrent && setData(loaded),
      () => undefined,
    );
    return () => {
      isCurrent = false;
    };
  }, [isWanted, version, latestLoad]);
  return data;
}
