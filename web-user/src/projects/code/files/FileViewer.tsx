/*
 * Reads one file of a project and shows its contents under a header with its name, size and
 * actions. The service's answer is turned into an opened file, which feeds the mode switch, the
 * copy button and FileBody alike. A path that FileBody hands to `onOpenFile` opens as a page of
 * the same project.
 */
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { fileIconName } from '#kit/code-view/index.ts';
import { useT } from '#kit/text/useT.ts';
import { CopyButton, Icon, LoadingIndicator } from '#kit/ui/index.ts';
import {
  FileBody,
  FileModeSwitch,
  formatByteSize,
  openedFile,
  useFileMode,
} from '#panel/files/index.ts';
import { githubUrl } from '../../list/index.ts';
import { projectTexts } from '../../texts.ts';
import '../code.css';
import { ReadFailedNotice } from '../notices.tsx';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { countLines } from './countLines.ts';
import { fileNotes } from './fileNotes.ts';
import { useOpenFile } from './useOpenFile.ts';

export interface FileViewerProps {
  projectId: string;
  path: string;
  /** Owner and name of the project's repository on GitHub. */
  github?: string;
  branch: string;
}

/** A file to read. Mounted anew for another one. */
export function FileViewer({ projectId, path, github, branch }: FileViewerProps) {
  const t = useT();
  const { api } = useAppServices();
  const { clipboard } = usePlatform();
  const onOpenFile = useOpenFile(projectId);
  const { data, error } = useAsyncData(
    () => api.call('project.ReadFile', { project_id: projectId, path }),
    [api, projectId, path],
  );
  // Kept until the path or the answer changes, so switching the mode doesn't open the contents
  // again. It is undefined while loading, and useFileMode is called with that, since hooks have to
  // run before the returns below.
  const file = useMemo(() => data && openedFile(path, data), [path, data]);
  const [mode, setMode] = useFileMode(file);

  // A file that isn't found gets a message of its own; the other errors go to the shared notice.
  if (error !== undefined) {
    return (
      <div className="sgroup pc-card">
        {isApiErrorCode(error, 'NOT_FOUND') ? (
          <div className="empty" role="alert">
            <Icon name="file" size={22} />
            <b>{t(texts.notFound)}</b>
            <p>{t(texts.sensitive)}</p>
          </div>
        ) : (
          <ReadFailedNotice what="files" error={error} />
        )}
      </div>
    );
  }
  if (!data || !file) {
    return (
      <div className="sgroup pc-card">
        <LoadingIndicator label={t(texts.reading)} />
      </div>
    );
  }

  // Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole path.
  const name = path.slice(path.lastIndexOf('/') + 1);
  // An empty text is still a text: the checks below compare with undefined, so it gets a copy
  // button and counts 0 lines.
  const text = file.kind === 'text' ? file.text : undefined;
  // False entries are dropped before joining. `package main` with its line break gives "1 line ·
  // 13 B", a cut text only its size.
  const facts = [
    // Nobody has counted the lines behind the cut.
    text !== undefined && !file.isTruncated && t(texts.lines, { n: countLines(text) }),
    formatByteSize(data.size),
  ];
  return (
    <section className="sgroup pc-viewer" aria-label={name}>
      <header>
        <Icon name={fileIconName(name, data.mime)} size={16} />
        <b className="cut">{name}</b>
        <small>{facts.filter(Boolean).join(' · ')}</small>
        <span className="sp" />
        <FileModeSwitch file={file} mode={mode} onChange={setMode} />
        {text !== undefined && (
          <CopyButton text={text} label={t(texts.copyContents)} copy={clipboard.writeText} />
        )}
        {github && (
          <ExternalLink
            className="qd-ib"
            href={githubFileUrl(github, branch, path)}
            aria-label={t(projectTexts.openGithub)}
            data-tip={t(projectTexts.openGithub)}
          >
            <Icon name="github" />
          </ExternalLink>
        )}
      </header>
      <FileBody path={path} file={file} mode={mode} onOpenFile={onOpenFile} notes={fileNotes} />
    </section>
  );
}

function githubFileUrl(repository: string, branch: string, path: string): string {
  // Each name is escaped by itself, so the slashes of the path stay while one in the branch is
  // escaped: `new/teas` and `src/app/main.go` give `blob/new%2Fteas/src/app/main.go`.
  const names = ['blob', branch, ...path.split('/')].map(encodeURIComponent);
  return `${githubUrl(repository)}/${names.join('/')}`;
}
