import type { SyncPort } from '@qd/core/platform/sync.ts';
import { useEffect, useState } from 'react';

/** The names of this computer's folders, by the project that each is kept in step with. */
export type LocalFolderLabels = Readonly<Record<string, string>>;

const NONE: LocalFolderLabels = Object.freeze({});

/** Reads the names. Undefined where no folders are synced. */
export function localFolderLabelsLoader(
  sync: Pick<SyncPort, 'folders'> | undefined,
): (() => Promise<LocalFolderLabels>) | undefined {
  if (!sync) return undefined;
  return async () => {
    // Without the names, the projects are listed all the same.
    const folders = await sync.folders().catch(() => []);
    const labels = new Map<string, string>();
    for (const { projectId, localLabel } of folders) {
      if (localLabel && !labels.has(projectId)) labels.set(projectId, localLabel);
    }
    return Object.fromEntries(labels);
  };
}

/** The names for a screen; none until they are read. */
export function useLocalFolderLabels(
  sync: Pick<SyncPort, 'folders'> | undefined,
): LocalFolderLabels {
  const [loaded, setLoaded] = useState<{ sync: typeof sync; labels: LocalFolderLabels }>();
  useEffect(() => {
    let isCurrent = true;
    void localFolderLabelsLoader(sync)?.().then((labels) => {
      if (isCurrent) setLoaded({ sync, labels });
    });
    return () => {
      isCurrent = false;
    };
  }, [sync]);
  return loaded && loaded.sync === sync ? loaded.labels : NONE;
}
