/*
 * Puts the file tree with its filter beside the chosen file or attachment, and marks in the tree
 * what the session changed. The state of the view says which folders are open, what is shown and
 * what is filtered; the folders are read according to it, and the tree, the matches and the viewer
 * draw on the result. A click in the tree or a link in a document goes back into that state. The
 * session's changes are loaded separately, so their failure leaves the files usable and only
 * brings up a banner. The viewer is keyed by path: another file starts afresh, while a new refresh
 * number keeps the viewer in place.
 */
import { useMemo } from 'react';
import { deviceUnavailableReason } from '#app/services/deviceUnavailable.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner, Icon, IconButton, SearchInput, Status } from '#kit/ui/index.ts';
import { AttachmentPreview } from '../attachment-preview/index.ts';
import { loadChangesError } from '../changes/loadChangesError.ts';
import { useSessionDiff } from '../changes/useSessionDiff.ts';
import type { FocusFile } from '../session-drawer/index.ts';
import { ChangeLetter } from './ChangeLetter.tsx';
import './files.css';
import { filesTexts as texts } from './filesTexts.ts';
import { FileTree } from './FileTree.tsx';
import { FileViewer } from './FileViewer.tsx';
import { matchingFiles } from './findFiles.ts';
import { isFolder } from './folderTree.ts';
import { foldersAbove } from './treeRows.ts';
import { Unreadable } from './Unreadable.tsx';
import { useProjectFolders } from './useProjectFolders.ts';
import { useShownFile } from './useShownFile.ts';

export interface FilesPanelProps {
  sessionId: string;
  projectId: string;
  projectName: string;
  /** Another number reads again what is shown, in its place. */
  refreshKey: number;
  /** What the page asks to show. Each request is a record of its own. */
  focus: FocusFile | undefined;
  /**
   * Both the back arrow and the closing cross call it.
   */
  onClose: () => void;
  onShowChanges: (path: string) => void;
  /** With an empty path for the whole project. */
  onOpenInProject?: (path: string) => void;
}

/**
 * Keyed by how far the search has come, so that "no match" is said without reserve only when all
 * folders were searched.
 */
const noMatchTexts = {
  reading: commonWords.loadingEllipsis,
  some: texts.noMatchSoFar,
  all: texts.noMatch,
};

/** The project's files as a session sees them, with marks on those that it changed. */
export function FilesPanel(props: FilesPanelProps) {
  const { sessionId, projectId, projectName, refreshKey, onClose, onOpenInProject } = props;
  const t = useT();
  const view = useShownFile(sessionId, props.focus);
  const { shown, opened } = view;
  // A filter of mere spaces counts as none: the tree stays and no search starts.
  const wanted = view.filter.trim();
  const isSearching = wanted !== '';
  const ids = { sessionId, projectId, refreshKey };
  const { folders, searched, retry } = useProjectFolders({ ...ids, opened, isSearching });
  // Undefined means that nothing is searched and the tree is shown; an empty list means that
  // nothing was found, and a text takes the tree's place.
  const matches = useMemo(
    () => (wanted ? matchingFiles(folders, wanted) : undefined),
    [folders, wanted],
  );
  const changes = useChanges(sessionId, refreshKey);

  // The empty path is the project's top folder. Before it has a record, both values are undefined,
  // which counts as neither read nor failed.
  const { entries, error } = folders.get('') ?? {};
  // The whole panel gives way to the error only if there is nothing else to show. If the top
  // folder was read before, its old entries stay; and a sent attachment doesn't depend on the
  // project's folders.
  const isUnreadable = error !== undefined && !entries && !shown?.att;
  // Either may be missing. An attachment comes with an empty path, which is why the viewer below
  // is drawn only for a path that isn't empty.
  const { path, att } = shown ?? {};

  // Shared by the banner, the tree's notes and the page for an unreadable project, so one press
  // retries everything that failed. Changes that loaded well aren't loaded again.
  function readAgain(): void {
    retry();
    if (changes.error !== undefined) changes.reload();
  }
  return (
    <section className="fl" aria-label={t(texts.projectFiles)}>
      <header>
        <IconButton
          className="fl-back"
          icon="arrow-left"
          label={t(texts.backToChat)}
          onClick={onClose}
        />
        <b>{t(texts.files)}</b>
        <small className="cut">{projectName}</small>
        {onOpenInProject && (
          <IconButton
            icon="window"
            label={t(texts.openInProject)}
            onClick={() => onOpenInProject(path ?? '')}
          />
        )}
        <IconButton
          className="fl-close"
          icon="close"
          label={t(texts.closeFiles)}
          onClick={onClose}
        />
      </header>
      {!isUnreadable && (
        <ErrorBanner error={changes.error} format={loadChangesError} onRetry={readAgain} />
      )}
      {isUnreadable ? (
        <Unreadable error={error} onRetry={readAgain} />
      ) : (
        <div className="fl-body">
          <div className="fl-side">
            <SearchInput
              label={t(texts.filterFiles)}
              value={view.filter}
              onChange={({ target }) => view.setFilter(target.value)}
            />
            {matches?.length === 0 ? (
              <Status>{t(noMatchTexts[searched])}</Status>
            ) : (
              <FileTree
                label={t(texts.fileTree)}
                folders={folders}
                isOpen={view.isOpen}
                matches={matches}
                selected={path}
                reveal={view.reveal}
                onToggle={view.toggle}
                onRetry={readAgain}
                onChoose={view.choose}
                mark={changes.markOf}
              />
            )}
          </div>
          {att && (
            // Whoever asks again has it loaded again.
            <AttachmentPreview key={view.reveal?.n} sessionId={sessionId} attachment={att} />
          )}
          {path && (
            <FileViewer
              key={path}
              {...ids}
              path={path}
              changed={changes.byPath.get(path)}
              onShowChanges={props.onShowChanges}
              onOpenFile={(linked) => view.open(linked, isFolder(folders, linked))}
            />
          )}
          {!shown && (
            <div className="empty">
              <Icon name="file" size={22} />
              <b>{t(texts.openFilesHere)}</b>
              <span>{t(texts.pickLeft)}</span>
            </div>
          )}
        </div>
      )}
    </section>
  );
}

/** What the session changed, as the tree marks it: each file, and the folders that hold such. */
function useChanges(sessionId: string, refreshKey: number) {
  const t = useT();
  const { files, error, reload } = useSessionDiff(sessionId, 'all', refreshKey);
  // The marks are built anew only when the changes or the language function differ, so that typing
  // in the filter doesn't go through all changed files again.
  const marks = useMemo(() => {
    // Until the changes are loaded the map is empty, and no row has a mark.
    const byPath = new Map(files?.map((changed) => [changed.file.path, changed]));
    // Each folder on the way to a changed file counts, once however many such files it holds. A
    // change in src/orders/reserve.ts marks both src and src/orders, so it can be seen while they
    // are closed.
    const folders = new Set([...byPath.keys()].flatMap(foldersAbove));
    // One element serves all folders, as it doesn't depend on the path.
    const dot = (
      <i className="fl-dot" role="img" aria-label={t(texts.markDot)} title={t(texts.markDot)} />
    );
    // Gives false or undefined for a row without a mark, and React draws nothing for either.
    const markOf = ({ type, path }: { type: string; path: string }) => {
      if (type === 'dir') return folders.has(path) && dot;
      const changed = byPath.get(path);
      return changed && <ChangeLetter changed={changed} />;
    };
    // The map goes out too, since the viewer looks up the change of the file it shows.
    return { byPath, markOf };
  }, [t, files]);
  // Where the chat works on a computer, its changes are there, and these files have no marks.
  return { ...marks, error: deviceUnavailableReason(error) ? undefined : error, reload };
}
