/*
 * Shows the first few commits of a project in a titled card, each as a link into the full history.
 * A project whose files are on a computer only gets a notice instead, and no request is made for
 * it. Otherwise one request fills the card, which shows a loading sign, a failure, the commits or
 * a note that there are none, in the same frame each time.
 */
import type { ProjectCommit } from '@qd/contracts/commit.ts';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, LoadingIndicator, SettingsSection } from '#kit/ui/index.ts';
import { projectTexts } from '../../texts.ts';
import '../code.css';
import { NotOnCloudNotice, ReadFailedNotice } from '../notices.tsx';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { CommitRowParts } from './CommitParts.tsx';
import { commitsPath } from './commitsPath.ts';

/**
 * The limit sent to the service. The card loads no further pages; the link in its heading leads to
 * the rest.
 */
const RECENT_COMMITS = 8;

export interface CommitsCardProps {
  projectId: string;
  /** The project's files are on a computer only. */
  localOnly: boolean;
  /**
   * Used for the heading only. The request for commits names just the project and the limit.
   */
  branch: string;
}

/** The project's latest commits. */
export function CommitsCard({ projectId, localOnly, branch }: CommitsCardProps) {
  if (localOnly) {
    return (
      <CommitsSection branch={branch}>
        <NotOnCloudNotice what="commits" />
      </CommitsSection>
    );
  }
  // The key mounts a fresh component for another project, so nothing held for the former one is
  // shown under the new one.
  return <RecentCommits key={projectId} projectId={projectId} branch={branch} />;
}

function RecentCommits({ projectId, branch }: Omit<CommitsCardProps, 'localOnly'>) {
  const t = useT();
  const { api } = useAppServices();
  const { data, error } = useAsyncData(
    () =>
      api.call('project.ListCommits', {
        project_id: projectId,
        page: { limit: RECENT_COMMITS },
      }),
    [api, projectId],
  );
  // Also empty while loading and after a failure, which hides the link to all commits. The note
  // that there are no commits therefore waits for data.
  const commits = data?.commits ?? [];

  return (
    <CommitsSection
      branch={branch}
      actions={
        commits.length > 0 && <Link to={commitsPath(projectId)}>{t(projectTexts.viewAll)}</Link>
      }
    >
      {error !== undefined ? (
        <ReadFailedNotice what="commits" error={error} />
      ) : data ? (
        <>
          {commits.map((commit) => (
            <CommitLinkRow key={commit.sha} projectId={projectId} commit={commit} />
          ))}
          {commits.length === 0 && <NoCommits />}
        </>
      ) : (
        <LoadingIndicator fill label={t(texts.loadingCommits)} />
      )}
    </CommitsSection>
  );
}

interface CommitsSectionProps {
  branch: string;
  actions?: ReactNode;
  children: ReactNode;
}

function CommitsSection({ branch, actions, children }: CommitsSectionProps) {
  const t = useT();
  const title = t(texts.commitsTo, { branch });
  return (
    <section aria-label={title}>
      <SettingsSection title={title} actions={actions} />
      <div className="sgroup pc-card">{children}</div>
    </section>
  );
}

interface CommitLinkRowProps {
  projectId: string;
  commit: ProjectCommit;
}

/**
 * Opens nothing in place, unlike CommitRow: it hands the full sha to commitsPath. It leaves out
 * the number of files, since showFiles isn't set.
 */
function CommitLinkRow({ projectId, commit }: CommitLinkRowProps) {
  return (
    <Link className="pc-row" to={commitsPath(projectId, commit.sha)} title={commit.sha}>
      <CommitRowParts commit={commit} />
    </Link>
  );
}

export function NoCommits() {
  const t = useT();
  return (
    <div className="empty">
      <Icon name="history" size={22} />
      <p>{t(texts.noCommits)}</p>
    </div>
  );
}
