/*
 * Loads the commits of a project page by page and shows them grouped by day, each in a row that
 * opens to its files. useCommitPages joins the first page with those loaded on request, and
 * commitsByDay groups the joined list and drops repeats. Which rows are open follows from the
 * address until the user clicks a row. A failed first page takes the place of the history, while a
 * later failure is told below the commits already there.
 */
import type { ProjectCommit } from '@qd/contracts/commit.ts';
import { withoutStop } from '@qd/core/text.ts';
import { useMemo, useState } from 'react';
import { useSearchParams } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, LoadingIndicator, SettingsSection } from '#kit/ui/index.ts';
import { isNotOnCloudError } from '../../isNotOnCloudError.ts';
import '../code.css';
import { NotOnCloudNotice, ReadFailedNotice } from '../notices.tsx';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { commitsByDay } from './commitModel.ts';
import { CommitRow } from './CommitRow.tsx';
import { NoCommits } from './CommitsCard.tsx';

/**
 * The most that one request asks for. The end of the history is told by the cursor, not by a page
 * with fewer commits.
 */
const PAGE_COMMITS = 30;

export interface CommitsPageProps {
  projectId: string;
  /** The project's files are on a computer only. */
  localOnly: boolean;
}

/** All commits of a project by day. The address may name one to open. */
export function CommitsPage({ projectId, localOnly }: CommitsPageProps) {
  if (localOnly) {
    return (
      <div className="sgroup">
        <NotOnCloudNotice what="commitsPage" />
      </div>
    );
  }
  // Clicked rows and further pages belong to one project. The key drops them when the project
  // changes; without it, old further pages would be joined to the new first page.
  return <CommitHistory key={projectId} projectId={projectId} />;
}

function CommitHistory({ projectId }: { projectId: string }) {
  const t = useT();
  const [search] = useSearchParams();
  const named = search.get('c') ?? '';
  // Holds only the commits that the user has clicked; the others go by the address.
  const [toggled, setToggled] = useState<ReadonlyMap<string, boolean>>(new Map());
  const { first, commits, hasMore, isBusy, moreError, loadMore } = useCommitPages(projectId);
  const days = useMemo(() => commitsByDay(commits), [commits]);

  // With c=abcdef0 the commit abcdef012 starts open, and a click stores false for it, which wins
  // from then on. The test for an empty name is needed because every sha starts with an empty
  // string.
  const isOpen = (sha: string) => toggled.get(sha) ?? (named !== '' && sha.startsWith(named));
  const toggle = (sha: string) => setToggled(new Map(toggled).set(sha, !isOpen(sha)));

  if (first.error !== undefined) {
    return (
      <div className="pc-alone">
        <ReadFailedNotice what="commitsPage" error={first.error} />
        {!isNotOnCloudError(first.error) && (
          <Button size="lg" busy={first.loading} onClick={() => void first.reload()}>
            {t(commonWords.retry)}
          </Button>
        )}
      </div>
    );
  }
  if (!first.data) return <LoadingIndicator fill label={t(texts.loadingCommits)} />;

  // A day's key is the sha of its first commit. commitsByDay makes a day only when it has a commit
  // to put in it, so the first one is there.
  return (
    <>
      {days.map(({ label, commits: ofDay }) => (
        <section key={ofDay[0]!.sha} aria-label={t(label)}>
          <SettingsSection title={t(label)} />
          <div className="sgroup pc-card">
            {ofDay.map((commit) => (
              <CommitRow
                key={commit.sha}
                projectId={projectId}
                commit={commit}
                open={isOpen(commit.sha)}
                onToggle={() => toggle(commit.sha)}
              />
            ))}
          </div>
        </section>
      ))}
      {days.length === 0 && (
        <div className="sgroup">
          <NoCommits />
        </div>
      )}
      {moreError !== undefined && (
        <p className="pc-failed" role="alert">
          {t(texts.moreFailed, { error: withoutStop(uiErrorText(moreError)) })}
        </p>
      )}
      {hasMore && (
        <Button className="pc-more" size="lg" busy={isBusy} onClick={() => void loadMore()}>
          {t(commonWords.loadMore)}
        </Button>
      )}
    </>
  );
}

interface FurtherPages {
  commits: readonly ProjectCommit[];
  /** Of the last answer. Absent before the first, empty after the last page. */
  cursor?: string;
  isBusy: boolean;
  error?: unknown;
}

/** The first page, and those that the user has asked for since. */
function useCommitPages(projectId: string) {
  const { api } = useAppServices();
  // Without a cursor the spread adds nothing, and the request asks for the start of the history.
  const loadPage = (cursor?: string) =>
    api.call('project.ListCommits', {
      project_id: projectId,
      page: { limit: PAGE_COMMITS, ...(cursor && { cursor }) },
    });
  const first = useAsyncData(() => loadPage(), [api, projectId]);
  const [further, setFurther] = useState<FurtherPages>({ commits: [], isBusy: false });
  // An empty string must survive here: it marks the end. With || in place of ??, the cursor of the
  // first page would return after the last one, and its successor would load again.
  const cursor = further.cursor ?? first.data?.page?.next_cursor;

  async function loadMore(): Promise<void> {
    setFurther({ ...further, isBusy: true, error: undefined });
    try {
      const { commits, page } = await loadPage(cursor);
      // Builds on the further pages as they were in the render that began the load, so loads must
      // run one at a time.
      setFurther({
        commits: [...further.commits, ...commits],
        cursor: page?.next_cursor ?? '',
        isBusy: false,
      });
    } catch (error) {
      // Commits and cursor stay as they were, so the next try asks for the same page.
      setFurther({ ...further, isBusy: false, error });
    }
  }

  // May hold a commit twice when pages overlap. The memo keeps the same array while only the busy
  // or error state changes, so the days aren't grouped anew.
  const commits = useMemo(
    () => [...(first.data?.commits ?? []), ...further.commits],
    [first.data, further.commits],
  );
  const { isBusy, error: moreError } = further;
  return { first, commits, hasMore: Boolean(cursor), isBusy, moreError, loadMore };
}
