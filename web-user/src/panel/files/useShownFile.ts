import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { useCallback, useState } from 'react';
import type { FocusFile } from '../session-drawer/index.ts';
import { foldersAbove } from './treeRows.ts';

/** What is looked at: a file of the project, or one that was sent with a message. */
type Shown = Pick<FocusFile, 'path' | 'att'>;

/** The file that is shown, and how the tree beside it stands. The page may ask for another file. */
export function useShownFile(focus: FocusFile | undefined) {
  const [followed, setFollowed] = useState<FocusFile>();
  const [shown, setShown] = useState<Shown>();
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set());
  const [filter, setFilter] = useState('');

  if (focus && focus !== followed) {
    setFollowed(focus);
    setShown(focus);
    if (!focus.att) {
      setOpened(new Set([...opened, ...foldersAbove(focus.path)]));
      setFilter('');
    }
  }

  return {
    shown,
    /** Scrolls the tree to its path. */
    reveal: followed,
    /** Follows a link of a document: a folder opens in the tree. */
    open: useCallback((path: string, isFolder: boolean) => {
      if (!isFolder) setShown({ path });
      setOpened((paths) => new Set([...paths, ...foldersAbove(isFolder ? `${path}/` : path)]));
    }, []),
    choose: useCallback((entry: ProjectFileEntry) => {
      if (entry.type === 'file') setShown({ path: entry.path });
    }, []),
    opened,
    isOpen: useCallback((path: string) => opened.has(path), [opened]),
    toggle: useCallback((path: string) => {
      setOpened((paths) => {
        const next = new Set(paths);
        if (!next.delete(path)) next.add(path);
        return next;
      });
    }, []),
    filter,
    setFilter,
  };
}
