/*
 * Reads one file through the session and shows it under a header with its name, path, size and
 * what the session did to it. The answer is turned into an opened file, which decides the view
 * mode and is drawn by FileBody. Until there is such a file, or once the server says that it is
 * gone, NoFile takes the place of the content and tells loading, a missing file, an unavailable
 * device and other failures apart.
 */
import { ApiError } from '@qd/core/api/errors.ts';
import { useMemo } from 'react';
import { deviceUnavailableReason } from '#app/services/deviceUnavailable.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { LineCount } from '#app/sessions/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { fileIconName } from '#kit/code-view/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, LoadingIndicator, Status, useAnnouncement } from '#kit/ui/index.ts';
import { useFilesCall, type ChangedFile } from '../changes/index.ts';
import { ChangeLetter, changeWords } from './ChangeLetter.tsx';
import { FileBody, FileModeSwitch, useFileMode } from './FileBody.tsx';
import { filesTexts as texts } from './filesTexts.ts';
import { formatByteSize } from './formatByteSize.ts';
import { openedFile } from './openedFile.ts';

export interface FileViewerProps {
  sessionId: string;
  projectId: string;
  path: string;
  /** What the session did to the file. */
  changed: ChangedFile | undefined;
  /** Another number reads the file again, in its place. */
  refreshKey: number;
  /**
   * Called with the viewer's own path, from the line that tells of the change.
   */
  onShowChanges: (path: string) => void;
  /**
   * Called with the path to which a link in a shown document leads.
   */
  onOpenFile: (path: string) => void;
}

/** A file of the project as the session sees it. */
export function FileViewer(props: FileViewerProps) {
  const { sessionId, projectId, path, changed, refreshKey, onShowChanges, onOpenFile } = props;
  const t = useT();
  const call = useFilesCall();
  // The refresh number is passed apart from the values that say which file is meant, because a new
  // number asks for the same file again and not for another one.
  const { data, error, reload } = useAsyncData(
    () =>
      call('project.ReadFile', {
        project_id: projectId,
        session_id: sessionId,
        path,
      }),
    [call, projectId, sessionId, path],
    [refreshKey],
  );
  // Stays undefined until an answer is there. The same answer keeps giving the same record, so
  // that other renders don't convert the content again.
  const file = useMemo(() => data && openedFile(path, data), [path, data]);
  const [mode, setMode] = useFileMode(file);
  // Without a slash lastIndexOf gives -1, and the slice starts at 0: "README.md" stays whole,
  // while "src/index.ts" becomes "index.ts".
  const name = path.slice(path.lastIndexOf('/') + 1);
  // Passes the name on only when the file can be shown, so there is nothing to announce while it
  // is being read.
  useAnnouncement(file && name);
  // Goes before a file that is still held from an earlier reading: once it is gone, its old
  // content isn't shown any longer. After any other failure a file that is still held stays in
  // view.
  const isGone = error instanceof ApiError && error.code === 'NOT_FOUND';

  return (
    <div className="fl-view">
      <header>
        <Icon name={fileIconName(path, data?.mime)} />
        <b className="cut">{name}</b>
        {changed && <ChangeLetter changed={changed} />}
        <FileModeSwitch file={file} mode={mode} onChange={setMode} />
      </header>
      <p className="fl-path">{[path, formatByteSize(data?.size)].filter(Boolean).join(' · ')}</p>
      {changed && (
        <button type="button" className="fl-change" onClick={() => onShowChanges(path)}>
          <Icon name="branch" size={14} />
          {t(changeWords(changed).sentence)}
          {changed.add + changed.del > 0 && (
            <span className="num">
              <LineCount add={changed.add} del={changed.del} />
            </span>
          )}
          <b>{t(texts.viewChanges)}</b>
        </button>
      )}
      {file && !isGone ? (
        <FileBody
          path={path}
          file={file}
          mode={mode}
          notes={{ cut: texts.largeNote, binary: texts.binary }}
          onOpenFile={onOpenFile}
        />
      ) : (
        <NoFile
          error={error}
          isDeleted={changed?.file.status === 'deleted'}
          onRetry={() => void reload()}
        />
      )}
    </div>
  );
}

interface NoFileProps {
  error: unknown;
  isDeleted: boolean;
  onRetry: () => void;
}

/** In place of a file that isn't there, or not yet. */
function NoFile({ error, isDeleted, onRetry }: NoFileProps) {
  const t = useT();
  // No error and no file means that the reading still goes on.
  if (!error) return <LoadingIndicator fill label={t(texts.reading)} />;

  const device = deviceUnavailableReason(error);
  const isGone = error instanceof ApiError && error.code === 'NOT_FOUND';
  // The first case that fits wins: the device, then a missing file, then any other failure. If the
  // session itself deleted the file, the hint stays empty, since the reason is known.
  const [title, hint] = device
    ? [device.title, device.hint]
    : isGone
      ? [t(texts.notFound), isDeleted ? '' : t(texts.notFoundHint)]
      : [t(texts.readFailed), uiErrorText(error)];
  // Retry is offered for a device or another failure, but not for a missing file.
  return (
    <Status as="div" className="empty">
      <b>{title}</b>
      <span>{hint}</span>
      {!isGone && <Button onClick={onRetry}>{t(commonWords.retry)}</Button>}
    </Status>
  );
}
