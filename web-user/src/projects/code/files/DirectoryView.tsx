/*
 * Shows one folder of a project as a list of links, each with the commit that last touched it, and
 * the folder's README underneath. DirectoryView asks for the listing and for the folder's newest
 * commit separately, so the rows don't wait for the commit in the head. The entries go on to
 * EntryList, which draws them at once and fills in their commits as the lookups answer.
 */
import type { ProjectCommit } from '@qd/contracts/commit.ts';
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { memo, useDeferredValue } from 'react';
import { Link } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { projectTreePath } from '#app/pageLinks.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { fileIconName } from '#kit/code-view/index.ts';
import { useT } from '#kit/text/useT.ts';
import { buttonClass, Icon, LoadingIndicator } from '#kit/ui/index.ts';
import { projectTexts } from '../../texts.ts';
import '../code.css';
import { CommitAge, CommitSummaryLine } from '../commits/CommitParts.tsx';
import { commitsPath } from '../commits/commitsPath.ts';
import { useLatestCommit } from '../commits/useLatestCommit.ts';
import { ReadFailedNotice } from '../notices.tsx';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { listFiles } from './listFiles.ts';
import { ReadmeCard } from './ReadmeCard.tsx';
import { useEntryLastCommits } from './useEntryLastCommits.ts';

export interface DirectoryViewProps {
  projectId: string;
  /** Empty for the project's own folder. */
  path: string;
  /** What is known of the folder already. It shows until the folder has been read again. */
  known?: readonly ProjectFileEntry[];
}

/** A folder: its entries with the last commit of each, and its README. Mounted anew for another one. */
export function DirectoryView({ projectId, path, known }: DirectoryViewProps) {
  const t = useT();
  const { api } = useAppServices();
  const { data, error } = useAsyncData(
    () => listFiles(api, projectId, path),
    [api, projectId, path],
  );
  // Its error isn't taken up: without a commit the head keeps an empty filler and the link to all
  // commits.
  const { data: latest } = useLatestCommit(projectId, path);
  const entries = data?.entries ?? known;

  // The error comes first, so a failed reading replaces the entries of `known` too. An empty array
  // is an empty folder; undefined means that nothing has arrived yet.
  if (error !== undefined || !entries || entries.length === 0) {
    return (
      <div className="sgroup pc-card">
        {error !== undefined ? (
          <ReadFailedNotice what="files" error={error} />
        ) : entries ? (
          <div className="empty">
            <Icon name="folder" size={22} />
            <p>{t(texts.emptyDir)}</p>
          </div>
        ) : (
          <LoadingIndicator label={t(texts.loadingFiles)} />
        )}
      </div>
    );
  }
  // The case of the name doesn't matter, so README.MD counts. The type is tested because a folder
  // can be called readme.md too. Of several matches the first in the listing is taken.
  const readme = entries.find(({ type, name }) => type === 'file' && /^readme\.md$/i.test(name));
  return (
    <>
      <div className="sgroup pc-card">
        <div
          className="pc-head"
          role="group"
          aria-label={t(texts.latestCommit)}
          title={latest?.sha}
        >
          {latest ? <CommitSummaryLine commit={latest} /> : <span className="sp" />}
          <Link
            className={buttonClass({ variant: 'ghost', size: 'sm' })}
            to={commitsPath(projectId)}
          >
            <Icon name="history" size={14} />
            {t(projectTexts.commits)}
          </Link>
        </div>
        <EntryList projectId={projectId} entries={entries} />
        {data?.truncated && <p className="pc-note">{t(texts.truncatedList)}</p>}
      </div>
      {readme && (
        <ReadmeCard key={readme.path} projectId={projectId} path={readme.path} name={readme.name} />
      )}
    </>
  );
}

/** More than any window shows. */
const FIRST_ROWS = 100;

interface EntryListProps {
  projectId: string;
  entries: readonly ProjectFileEntry[];
}

function EntryList({ projectId, entries }: EntryListProps) {
  const t = useT();
  // Filled batch by batch. Entries past the first 50, like those still waiting, aren't in the map,
  // so their rows show the name alone.
  const lastCommits = useEntryLastCommits(projectId, entries);
  // Of a large folder the first rows show at once, the others when the page has time.
  const drawn = useDeferredValue(entries, entries.slice(0, FIRST_ROWS));
  return (
    <ul className="pc-entries" aria-label={t(texts.files)}>
      {drawn.map((entry) => (
        <EntryRow
          key={entry.path}
          projectId={projectId}
          entry={entry}
          lastCommit={lastCommits.get(entry.path)}
        />
      ))}
    </ul>
  );
}

/**
 * `memo` compares these by identity. Each batch brings a new map but keeps the commit objects
 * found before, so rows that get their commit instead of the map can be skipped once they are
 * filled.
 */
interface EntryRowProps {
  projectId: string;
  entry: ProjectFileEntry;
  /**
   * Undefined before the lookup or without one, null when it found no commit or failed. Either way
   * the row has no title and age.
   */
  lastCommit: ProjectCommit | null | undefined;
}

/** Drawn again only for its own news: the commits of a folder come in a few at a time. */
const EntryRow = memo(function EntryRow({ projectId, entry, lastCommit }: EntryRowProps) {
  const { path, name, type } = entry;
  return (
    <li>
      <Link className="pc-entry" to={projectTreePath(projectId, path)}>
        <Icon name={type === 'dir' ? 'folder' : fileIconName(name)} size={16} />
        <span className="cut" title={name}>
          {name}
        </span>
        <small className="cut">{lastCommit?.title}</small>
        {lastCommit && <CommitAge commit={lastCommit} />}
      </Link>
    </li>
  );
});
