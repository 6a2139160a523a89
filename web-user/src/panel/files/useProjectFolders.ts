import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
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

/** How much of the project a search knows. */
export type SearchedPart = 'reading' | 'some' | 'all';

/** The folders of the session's project, read as they are opened. */
export function useProjectFolders(options: ProjectFoldersOptions) {
  const { sessionId, projectId, refreshKey, opened, isSearching } = options;
  const call = useFilesCall();
  const tree = useMemo(
    () =>
      createFolderTree((path) => {
        const request = { project_id: projectId, session_id: sessionId, ...(path && { path }) };
        return call('project.ListFiles', request);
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

  const [searched, setSearched] = useState<SearchedPart>('some');
  useEffect(() => {
    if (!isSearching) return undefined;
    const controller = new AbortController();
    // oxlint-disable-next-line react/set-state-in-effect -- the reading that begins here shows at once
    setSearched('reading');
    void readAhead(tree, controller.signal).then((isAll) => {
      if (!controller.signal.aborted) setSearched(isAll ? 'all' : 'some');
    });
    return () => controller.abort();
  }, [tree, isSearching, refreshKey]);

  return { folders, searched, retry: () => tree.refresh(['', ...opened]) };
}
