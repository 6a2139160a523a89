import type { UnpushedRepo } from '@qd/contracts/project.ts';
import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { deleteTexts as texts } from './deleteTexts.ts';

const MAX_FILES = 8;
const MAX_COMMITS = 5;
const SHORT_SHA_LENGTH = 7;

export function hasUnpushed({ uncommitted, unpushed_commits }: UnpushedRepo): boolean {
  return uncommitted.length > 0 || unpushed_commits.length > 0;
}

/** What one repository would lose, the first of each kind by name. */
export function UnpushedRepoList({ repo }: { repo: UnpushedRepo }) {
  const t = useT();
  if (!hasUnpushed(repo)) return null;

  const { repo_dir, uncommitted, unpushed_commits: commits, truncated } = repo;
  const isInside = repo_dir !== '.';
  const hasHeads = isInside || (uncommitted.length > 0 && commits.length > 0);
  return (
    <section className="dp-repo">
      {isInside && <b className="mono">{repo_dir}</b>}
      {uncommitted.length > 0 && (
        <Lost
          head={hasHeads && t(texts.filesUncommitted, { n: uncommitted.length })}
          label={t(texts.filesLabel)}
          left={uncommitted.length - MAX_FILES}
        >
          {uncommitted.slice(0, MAX_FILES).map(({ path, status }) => (
            <li key={path}>
              <span className="mono">{path}</span>
              <small className="mono">{status}</small>
            </li>
          ))}
        </Lost>
      )}
      {commits.length > 0 && (
        <Lost
          head={hasHeads && t(texts.commitsUnpushed, { n: commits.length })}
          label={t(texts.commitsLabel)}
          left={commits.length - MAX_COMMITS}
        >
          {commits.slice(0, MAX_COMMITS).map(({ sha, subject }) => (
            <li key={sha}>
              <span>{subject}</span>
              <small className="mono">{sha.slice(0, SHORT_SHA_LENGTH)}</small>
            </li>
          ))}
        </Lost>
      )}
      {truncated && <small>{t(texts.truncated)}</small>}
    </section>
  );
}

interface LostProps {
  head: ReactNode;
  label: string;
  /** How many more there are than those shown. */
  left: number;
  children: ReactNode;
}

function Lost({ head, label, left, children }: LostProps) {
  const t = useT();
  return (
    <>
      {head && <small>{head}</small>}
      <ul aria-label={label}>
        {children}
        {left > 0 && <li className="dp-more">{t(texts.more, { n: left })}</li>}
      </ul>
    </>
  );
}
