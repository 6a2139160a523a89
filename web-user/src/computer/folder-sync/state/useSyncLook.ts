import type { SyncFolder } from '@qd/core/platform/sync.ts';
import { useState } from 'react';
import { useInterval } from '#kit/ui/index.ts';
import { useSyncFolder } from './syncFolders.ts';
import { syncLook, type SyncLook } from './syncLook.ts';

const MINUTE_MS = 60_000;

/** How a project's folder here is kept in step. Undefined without one. Times in it can move on. */
export function useSyncLook(
  projectId: string,
  hasTime = true,
): { folder: SyncFolder; look: SyncLook } | undefined {
  const { folder, direction } = useSyncFolder(projectId);
  const [, draw] = useState(0);
  useInterval(() => draw((count) => count + 1), MINUTE_MS, hasTime && folder !== undefined);
  return folder && { folder, look: syncLook(folder, direction) };
}
