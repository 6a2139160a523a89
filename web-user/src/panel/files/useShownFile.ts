import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { useCallback, useEffect, useState } from 'react';
import { createPageMemory } from '#app/pageMemory.ts';
import type { FocusFile } from '../session-drawer/index.ts';
import { foldersAbove } from './treeRows.ts';

/** What is looked at: a file of the project, or one that was sent with a message. */
type Shown = Omit<FocusFile, 'n'> & { readonly n?: number };

interface View {
  followed?: FocusFile;
  shown?: Shown;
  opened: ReadonlySet<string>;
  filter: string;
}

const NEW_VIEW: View = { opened: new Set(), filter: '' };
/** As the user has left the panel of each chat. */
const views = createPageMemory<View>();

/** The file that is shown, and how the tree beside it stands. The page may ask for another file. */
export function useShownFile(sessionId: string, focus: FocusFile | undefined) {
  const left = views.get(sessionId) ?? NEW_VIEW;
  const [followed, setFollowed] = useState(left.followed);
  const [shown, setShown] = useState(left.shown);
  const [reveal, setReveal] = useState(shown);
  const [opened, setOpened] = useState(left.opened);
  const [filter, setFilter] = useState(left.filter);
  useEffect(
    () => views.set(sessionId, { followed, shown, opened, filter }),
    [sessionId, followed, shown, opened, filter],
  );

  if (focus && focus !== followed) {
    setFollowed(focus);
    setShown(focus);
    setReveal(focus);
    if (!focus.att) {
      setOpened(new Set([...opened, ...foldersAbove(focus.path)]));
      setFilter('');
    }
  }

  return {
    shown,
    /** Scrolls the tree to its path. */
    reveal,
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
