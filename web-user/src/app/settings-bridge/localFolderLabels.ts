import type { SyncPort } from '@qd/core/platform/sync.ts';
import { useSettingsEnv } from '../settingsEnv.ts';
import { useAsyncData } from '../useAsyncData.ts';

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

/** The names for a pane; none until they are read. */
export function useLocalFolderLabels(): LocalFolderLabels {
  const { localFolderLabels: load } = useSettingsEnv();
  const { data } = useAsyncData(async () => load?.(), [load]);
  return data ?? NONE;
}
