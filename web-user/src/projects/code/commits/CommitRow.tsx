/*
 * Shows a commit as a button, with the files it changed below while it is open. The parent owns
 * the open state: it passes the value in and changes it through the toggle callback. The list of
 * files is a component of its own that is mounted only while the row is open, so a closed row asks
 * the service for no details. The answer goes through splitCommitFiles, which limits the rows and
 * counts the rest.
 */
import type { CommitFileChange, ProjectCommit } from '@qd/contracts/commit.ts';
import { Link } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { projectTreePath } from '#app/pageLinks.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { LineCount } from '#app/sessions/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { fileIconName } from '#kit/code-view/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Chevron, Icon, Spinner } from '#kit/ui/index.ts';
import { isNotOnCloudError } from '../../isNotOnCloudError.ts';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { splitCommitFiles } from './commitModel.ts';
import { CommitRowParts } from './CommitParts.tsx';

export interface CommitRowProps {
  projectId: string;
  commit: ProjectCommit;
  open: boolean;
  onToggle: () => void;
}

/** A commit that opens to the files it changed. */
export function CommitRow({ projectId, commit, open, onToggle }: CommitRowProps) {
  return (
    <>
      <button
        type="button"
        className="pc-row"
        title={commit.sha}
        aria-expanded={open}
        onClick={onToggle}
      >
        <CommitRowParts commit={commit} showFiles />
        <Chevron dir="right" open={open} />
      </button>
      {open && <CommitFilesList projectId={projectId} sha={commit.sha} />}
    </>
  );
}

function CommitFilesList({ projectId, sha }: { projectId: string; sha: string }) {
  const t = useT();
  const { api } = useAppServices();
  const { data, error } = useAsyncData(
    () => api.call('project.GetCommit', { project_id: projectId, sha }),
    [api, projectId, sha],
  );

  // A project that isn't in the cloud gets a sentence of its own, without the text of an error.
  if (error !== undefined) {
    return (
      <p className="pc-files">
        {isNotOnCloudError(error)
          ? t(texts.afterCloud)
          : t(texts.changesFailed, { error: uiErrorText(error) })}
      </p>
    );
  }
  if (!data) {
    return (
      <div className="pc-files">
        <Spinner size={14} label={t(texts.loadingChanges)} />
      </div>
    );
  }
  // With 14 files and none left out by the service, 12 are shown and the last row tells of 2 more.
  const { shown, more } = splitCommitFiles(data);
  return (
    <ul className="pc-files">
      {shown.map((file) => (
        <li key={file.path}>
          {file.status === 'deleted' ? (
            <span className="pc-file">
              <ChangedFile file={file} />
            </span>
          ) : (
            <Link className="pc-file" to={projectTreePath(projectId, file.path)}>
              <ChangedFile file={file} />
            </Link>
          )}
        </li>
      ))}
      {more > 0 && <li>{t(texts.moreFiles, { n: more })}</li>}
    </ul>
  );
}

function ChangedFile({ file: { path, additions, deletions } }: { file: CommitFileChange }) {
  const slash = path.lastIndexOf('/');
  // For "src/tea.ts" the slash is at 3, so the name starts at 4 and "src/" goes before it in small
  // type. Without a slash lastIndexOf gives -1, and the whole path is the name.
  const nameStart = slash > 0 ? slash + 1 : 0;
  // One known number is enough to show the count, with 0 for the other. When both are absent there
  // is no count, rather than one of zeros.
  return (
    <>
      <Icon name={fileIconName(path)} size={14} />
      <span className="cut" title={path}>
        {nameStart > 0 && <small>{path.slice(0, nameStart)}</small>}
        {path.slice(nameStart)}
      </span>
      {(additions !== undefined || deletions !== undefined) && (
        <LineCount add={additions ?? 0} del={deletions ?? 0} />
      )}
    </>
  );
}
