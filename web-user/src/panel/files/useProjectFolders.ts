import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import { useFilesCall } from '../changes/index.ts';
import { readAhead } from './findFiles.ts';
import { createFolderTree } from './folderTree.ts';

export interface ProjectFoldersOptions {
  sessionId: string;
  projectId: string;
  /** Another number reads the open folders again, and the others when they are next opened. */
  refreshKey: number;
  opened: ReadonlySet<string>;
  /** Reads on by itself, for a search. */
  isSearching: boolean;
}

/** The folders of the session's project, read as they are opened. */
export function useProjectFolders(options: ProjectFoldersOptions) {
  const { sessionId, projectId, refreshKey, opened, isSearching } = options;
  const call = useFilesCall();
  const tree = useMemo(
    () =>
      createFolderTree(async (path) => {
        const request = { project_id: projectId, session_id: sessionId, ...(path && { path }) };
        return (await call('project.ListFiles', request)).entries;
      }),
    [call, projectId, sessionId],
  );
  const folders = useSyncExternalStore(tree.subscribe, tree.getState);

  const latestOpened = useLatest(opened);
  const read = useRef(refreshKey);
  useEffect(() => {
    if (read.current !== refreshKey) tree.refresh(['', ...latestOpened.current]);
    read.current = refreshKey;
  }, [tree, refreshKey, latestOpened]);

  useEffect(() => {
    for (const path of ['', ...opened]) void tree.load(path);
  }, [tree, opened]);

  useEffect(() => {
    if (!isSearching) return undefined;
    const controller = new AbortController();
    void readAhead(tree, controller.signal);
    return () => controller.abort();
  }, [tree, isSearching, refreshKey]);

  return { folders, retry: () => tree.refresh(['', ...opened]) };
}
