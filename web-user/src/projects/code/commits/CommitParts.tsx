import type { ProjectCommit } from '@qd/contracts/commit.ts';
import { relativeTime } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Avatar, HarnessIcon, Icon } from '#kit/ui/index.ts';
import { projectCodeTexts as texts } from '../projectCodeTexts.ts';
import { commitAuthorLabel, shortSha } from './commitModel.ts';

// What every place that tells of a commit shows of it.

export interface CommitPartProps {
  commit: ProjectCommit;
}

/** The author's first letter, with the agent's logo at its corner. */
function CommitAvatars({ commit: { author_name = '', agent } }: CommitPartProps) {
  const [initial = '?'] = author_name;
  return (
    <span className="pc-av" aria-hidden>
      <Avatar initial={initial.toUpperCase()} />
      {agent && (
        <span>
          {agent.harness ? (
            <HarnessIcon harness={agent.harness} size={13} />
          ) : (
            <Icon name="magic" size={11} />
          )}
        </span>
      )}
    </span>
  );
}

/** A commit in one line, for the files that it touched last. */
export function CommitSummaryLine({ commit }: CommitPartProps) {
  const t = useT();
  return (
    <>
      <CommitAvatars commit={commit} />
      <b className="cut">{commitAuthorLabel(commit, t(texts.unknownAuthor))}</b>
      <span className="cut pc-title">{commit.title}</span>
      <span className="sp" />
      <small>
        <code>{shortSha(commit.sha)}</code> · <CommitAge commit={commit} />
      </small>
    </>
  );
}

export function CommitAge({ commit: { authored_at } }: CommitPartProps) {
  const t = useT();
  return <time dateTime={authored_at}>{t(relativeTime(authored_at))}</time>;
}

/** A commit in two lines: a row of a list. */
export function CommitRowParts({ commit, showFiles }: CommitPartProps & { showFiles?: boolean }) {
  const t = useT();
  const { sha, title, changed_files } = commit;
  return (
    <>
      <CommitAvatars commit={commit} />
      <span className="tx">
        <b className="cut">{title}</b>
        <small className="cut">
          {commitAuthorLabel(commit, t(texts.unknownAuthor))} · <code>{shortSha(sha)}</code>
          {showFiles && changed_files !== undefined && (
            <> · {t(texts.nFiles, { n: changed_files })}</>
          )}
        </small>
      </span>
      <CommitAge commit={commit} />
    </>
  );
}
