import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { ResultRow as Row } from '@qd/core/timeline/rows.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { use, useMemo, useState } from 'react';
import { plainTextOf } from '#kit/markdown/index.ts';
import { classNames } from '#kit/ui/index.ts';
import { countedDiff } from '../diffCounts.ts';
import { AnswerContext, type FileDiff } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { ForkButton, forkAfter } from './ForkButton.tsx';
import { ResultCard } from './ResultCard.tsx';
import { ResultFooter } from './ResultFooter.tsx';
import './results.css';

/** A turn that ended less long ago has its result come in before the user's eyes. */
const FRESH_MS = 5000;
const NO_FILES: readonly FileDiff[] = [];

/** How a turn ended: below its answer, or in a card when nothing else stands for the turn. */
export function ResultRow({ row }: RowProps<'result'>) {
  const { standalone } = use(AnswerContext);
  return standalone?.(row.key) ? <ResultCardRow row={row} /> : <ResultFooterRow row={row} />;
}

function ResultCardRow({ row }: RowProps<'result'>) {
  const { env } = use(AnswerContext);
  const ownDiffs = useDiffs(row);
  // Without any changes at hand, the row still knows its files.
  const diffs = ownDiffs.length > 0 ? ownDiffs : undefined;
  if (env.standalone || !(diffs ?? row.files)?.length) return null;

  return (
    <div className="tl-card">
      <ResultCard
        row={row}
        diffs={diffs}
        onShowChanges={env.onShowChanges}
        fork={forkAfter(row.turn, env.fork)}
      />
    </div>
  );
}

function ResultFooterRow({ row }: RowProps<'result'>) {
  const { env, summaryOf } = use(AnswerContext);
  const [enter] = useState(() => serviceNow() - (parseTimeMs(row.at) ?? -Infinity) < FRESH_MS);

  const diffs = useDiffs(row);
  const files = useMemo(() => diffs.map(countedDiff), [diffs]);
  const answer = summaryOf(row.key);
  const fork = forkAfter(row.turn, env.fork);

  return (
    <div className="ar tl-run tl-ans">
      <div className="ar-ans">
        <div className={classNames('ar-ans-w', enter && 'ans-done')}>
          <ResultFooter
            files={files}
            sources={row.sources}
            at={row.at}
            copy={answer ? () => plainTextOf(answer) : undefined}
            enter={enter}
            onOpenFile={env.onOpenFile}
            onOpenChange={env.onOpenChange}
            previews={env.previews?.(answer)}
            extra={fork && <ForkButton {...fork} />}
          />
        </div>
      </div>
    </div>
  );
}

/** What a turn has changed, if it is the last one that ended. It stays while the next turn works. */
function useDiffs(row: Row): readonly FileDiff[] {
  const { env, lastResult, isInNextTurn = false } = use(AnswerContext);
  const { lastTurnFiles = NO_FILES } = env;
  const [own, setOwn] = useState(isInNextTurn ? NO_FILES : lastTurnFiles);
  if (!isInNextTurn && own !== lastTurnFiles) setOwn(lastTurnFiles);
  return row.key === lastResult ? own : NO_FILES;
}
