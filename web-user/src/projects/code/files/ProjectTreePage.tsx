import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { Fragment, useMemo, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { LoadingIndicator } from '#kit/ui/index.ts';
import { createFolderTree, foldersAbove, type Folders } from '#panel/files/index.ts';
import { FilePreviewActions } from '#panel/shares/index.ts';
import '../code.css';
import { CommitSummaryLine } from '../commits/CommitParts.tsx';
import { useLatestCommit } from '../commits/useLatestCommit.ts';
import { NotOnCloudNotice, ReadFailedNotice } from '../notices.tsx';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { DirectoryView } from './DirectoryView.tsx';
import { FileViewer } from './FileViewer.tsx';
import { listFiles } from './listFiles.ts';
import { ProjectFileTree } from './ProjectFileTree.tsx';

export interface ProjectTreePageProps {
  projectId: string;
  /** A folder or file; empty for the project's own folder. */
  path: string;
  /** The project's files are on a computer only. */
  localOnly: boolean;
  showTree: boolean;
  /** Owner and name of the project's repository on GitHub. */
  github?: string;
  branch: string;
  /** The place above the page for what can be done with a file. */
  topSlot?: HTMLElement | null;
}

/** Any folder or file of a project, with all the others beside it. */
export function ProjectTreePage({ localOnly, ...props }: ProjectTreePageProps) {
  if (localOnly) {
    return (
      <div className="sgroup">
        <NotOnCloudNotice what="files" />
      </div>
    );
  }
  return <ProjectTreeView key={props.projectId} {...props} />;
}

function ProjectTreeView(props: Omit<ProjectTreePageProps, 'localOnly'>) {
  const { projectId, path, showTree, topSlot, github, branch } = props;
  const t = useT();
  const { api } = useAppServices();
  const tree = useMemo(
    () => createFolderTree((folder) => listFiles(api, projectId, folder)),
    [api, projectId],
  );
  const folders = useSyncExternalStore(tree.subscribe, tree.getState);
  const { type, error } = usePathType(projectId, path, folders);

  return (
    <div className="pc-tree">
      {showTree && (
        <ProjectFileTree
          projectId={projectId}
          tree={tree}
          folders={folders}
          path={path}
          isDir={type === 'dir'}
        />
      )}
      <div className="pc-main">
        {error !== undefined && (
          <div className="sgroup">
            <ReadFailedNotice what="files" error={error} />
          </div>
        )}
        {type === 'dir' && (
          <DirectoryView
            key={path}
            projectId={projectId}
            path={path}
            known={folders.get(path)?.entries}
          />
        )}
        {type === 'file' && (
          <Fragment key={path}>
            {topSlot && <FilePreviewActions projectId={projectId} path={path} slot={topSlot} />}
            <LatestCommitBar projectId={projectId} path={path} />
            <FileViewer projectId={projectId} path={path} github={github} branch={branch} />
          </Fragment>
        )}
        {!type && error === undefined && (
          <LoadingIndicator label={t(commonWords.loadingEllipsis)} />
        )}
      </div>
    </div>
  );
}

type PathType = ProjectFileEntry['type'];

/** What stands at the path. Nothing counts as a file, whose viewer says that it isn't there. */
function usePathType(projectId: string, path: string, folders: Folders) {
  const { api } = useAppServices();
  const parent = foldersAbove(path).at(-1) ?? '';
  const typeIn = (entries: readonly ProjectFileEntry[] = []) =>
    entries.find((entry) => entry.path === path)?.type;
  const known = path === '' ? 'dir' : typeIn(folders.get(parent)?.entries);

  const { data, error } = useAsyncData(async (): Promise<PathType> => {
    if (known) return known;
    const { entries } = await listFiles(api, projectId, parent);
    return typeIn(entries) ?? 'file';
  }, [api, projectId, path]);

  return known ? { type: known } : { type: data, error };
}

/** The commit that touched the path last. Its place is kept while it is looked up. */
function LatestCommitBar({ projectId, path }: { projectId: string; path: string }) {
  const t = useT();
  const { data: commit, loading } = useLatestCommit(projectId, path);
  if (!commit) return loading && <div className="sgroup pc-head" />;
  return (
    <div
      className="sgroup pc-head"
      role="group"
      aria-label={t(texts.latestCommit)}
      title={commit.sha}
    >
      <CommitSummaryLine commit={commit} />
    </div>
  );
}
