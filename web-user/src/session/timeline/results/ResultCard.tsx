import type { ResultRow } from '@qd/core/timeline/rows.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { changedFiles, LineCount } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, buttonClass, disabledClickProps, Icon, RowIcon } from '#kit/ui/index.ts';
import { countedDiff, sumCounts } from '../diffCounts.ts';
import type { FileDiff } from '../rows/rowContexts.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import type { Fork } from './ForkButton.tsx';
import './ResultCard.css';

export interface ResultCardProps {
  row: ResultRow;
  /** Without the changes themselves, the card lists the row's paths. */
  diffs?: readonly FileDiff[];
  onShowChanges?: () => void;
  fork?: Fork;
}

/** The files that a turn changed without a run to show it in. */
export function ResultCard({ row, diffs, onShowChanges, fork }: ResultCardProps) {
  const t = useT();
  const counted = diffs?.map(countedDiff);
  const files = changedFiles(diffs, row.files ?? []);

  return (
    <div className="rc">
      <div className="rc-hd">
        <Icon name="branch" />
        <div>
          <b>{t(texts.filesModified, { n: files.length })}</b>
          {counted && (
            <span className="num">
              {' · '}
              <LineCount {...sumCounts(counted)} />
            </span>
          )}
          <small>
            {row.branch ? t(texts.branch, { name: row.branch }) : t(texts.sessionFilesOnly)}
          </small>
        </div>
        {onShowChanges && (
          <Button size="sm" onClick={onShowChanges}>
            {t(texts.viewDiff)}
          </Button>
        )}
      </div>
      <ul>
        {files.map(({ path }, index) => {
          const counts = counted?.[index];
          return (
            <li key={path}>
              <RowIcon name="file" />
              <span className="cut">{path}</span>
              {counts && (
                <span className="num">
                  <LineCount {...counts} />
                </span>
              )}
            </li>
          );
        })}
      </ul>
      {(fork || row.prLinks.length > 0) && (
        <div className="rc-ft">
          {fork && <ForkHere {...fork} />}
          {row.prLinks.map((link) => (
            <ExternalLink
              key={link}
              className={buttonClass({ variant: 'ghost', size: 'sm' })}
              href={link}
            >
              <Icon name="pr" size={14} />
              {pullRequestLabel(link)}
              <Icon name="ext" size={12} />
            </ExternalLink>
          ))}
        </div>
      )}
    </div>
  );
}

function ForkHere({ blocked, hint, onFork }: Fork) {
  const t = useT();
  const label = t(texts.forkHere);
  return (
    <Button
      variant="ghost"
      size="sm"
      data-tip={label}
      data-tip-sub={hint}
      {...disabledClickProps(blocked, onFork)}
    >
      <Icon name="fork" size={14} />
      {label}
    </Button>
  );
}

function pullRequestLabel(link: string): string {
  const [, number] = /^https:\/\/github\.com\/[^/]+\/[^/]+\/pull\/(\d+)\/?$/.exec(link) ?? [];
  return number === undefined ? link : `PR #${number}`;
}
