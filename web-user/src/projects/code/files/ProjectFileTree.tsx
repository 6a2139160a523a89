/*
 * Draws the folder tree and decides which folders are open, while the entries themselves live in
 * the `tree` store that the parent passes in. Choosing an entry navigates, and the new path then
 * comes back as a prop and opens its own way.
 */
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { projectTreePath } from '#app/pageLinks.ts';
import { useT } from '#kit/text/useT.ts';
import { FileTree, foldersAbove, type Folders, type FolderTree } from '#panel/files/index.ts';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';

export interface ProjectFileTreeProps {
  projectId: string;
  tree: FolderTree;
  /** The state of `tree`. */
  folders: Folders;
  /** The path that is looked at. */
  path: string;
  isDir: boolean;
}

/** The project's folders beside what is looked at. The way there is open unless the user closes it. */
export function ProjectFileTree({ projectId, tree, folders, path, isDir }: ProjectFileTreeProps) {
  const t = useT();
  const navigate = useNavigate();
  // Only folders the user has toggled are in here; a choice, even `false`, wins over the way to
  // the path.
  const [choices, setChoices] = useState<ReadonlyMap<string, boolean>>(new Map());
  const onTheWay = useMemo(
    () => new Set([...foldersAbove(path), ...(isDir && path ? [path] : [])]),
    [path, isDir],
  );
  const isOpen = useCallback(
    (folder: string) => choices.get(folder) ?? onTheWay.has(folder),
    [choices, onTheWay],
  );

  useEffect(() => {
    // The empty path loads the top folder, which is never on the way itself.
    for (const folder of ['', ...onTheWay]) void tree.load(folder);
  }, [tree, onTheWay]);

  function toggle(folder: string): void {
    // A new map, as state changed in place wouldn't draw again.
    setChoices(new Map(choices).set(folder, !isOpen(folder)));
    void tree.load(folder);
  }

  return (
    <aside className="pc-side" aria-label={t(texts.files)}>
      <b>{t(texts.files)}</b>
      <FileTree
        label={t(texts.files)}
        folders={folders}
        isOpen={isOpen}
        selected={path}
        reveal={useMemo(() => ({ path }), [path])}
        onToggle={toggle}
        onChoose={(entry: ProjectFileEntry) =>
          void navigate(projectTreePath(projectId, entry.path))
        }
      />
    </aside>
  );
}
