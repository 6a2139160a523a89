import type { SupersededRow as Row, TimelineRow } from '@qd/core/timeline/rows.ts';
import { use, useEffect, useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Chevron, Icon, Status, useLatest } from '#kit/ui/index.ts';
import {
  EditContext,
  LiveRunContext,
  NO_DIFFS,
  RunFoldContext,
  SupersededContext,
  type LiveRun,
  type RunFold,
  type SupersededLoader,
} from '../rows/rowContexts.ts';
import type { RowProps, RowRendererMap } from '../rows/rowRenderer.ts';
import { RowView } from '../rows/RowView.tsx';
import { timelineTexts } from '../timelineTexts.ts';
import { userRowTexts as texts } from '../userRowTexts.ts';
import './user.css';

/** How many more discarded rows each frame draws. */
const ROWS_PER_FRAME = 40;

const ALL_OPEN: RunFold = { isOpen: () => true, toggle: () => {} };
const ALL_OVER: LiveRun = {
  isLive: () => false,
  label: timelineTexts.thinking,
  livePlans: [],
  lastRunDiffs: NO_DIFFS,
};

/** Says that an edit discarded records, and shows them when the user asks. */
export function SupersededRow({ row }: RowProps<'superseded'>) {
  const t = useT();
  const loader = use(SupersededContext);
  const [isOpen, setIsOpen] = useOpen(row.key);
  const { rows, isLoading, hasFailed, retry } = useDiscardedRows(loader, row, isOpen);

  function toggle(): void {
    setIsOpen(!isOpen);
    if (!isOpen && hasFailed) retry();
  }

  return (
    <div className="tl-sup">
      <button type="button" className="tl-sup-h" aria-expanded={isOpen} onClick={toggle}>
        <Icon name="history" size={13} />
        <span>{t(texts.supersededHead, { n: row.count })}</span>
        <Chevron open={isOpen} />
      </button>
      {isOpen && isLoading && (
        <Status as="div" isLoading className="tl-sup-meta">
          {t(commonWords.loadingEllipsis)}
        </Status>
      )}
      {isOpen && hasFailed && (
        <div className="tl-sup-meta">
          <span className="tl-error">{t(texts.loadFailed)}</span>
          <button type="button" className="tl-sup-retry" onClick={retry}>
            {t(commonWords.retry)}
          </button>
        </div>
      )}
      {isOpen && rows && <DiscardedRows rows={rows} renderers={loader?.renderers} />}
    </div>
  );
}

interface DiscardedRowsProps {
  rows: readonly TimelineRow[];
  renderers: RowRendererMap | undefined;
}

/** To be read, not used: nothing in it can be pressed. */
function DiscardedRows({ rows, renderers }: DiscardedRowsProps) {
  const t = useT();
  const [count, setCount] = useState(ROWS_PER_FRAME);
  useEffect(() => {
    if (count >= rows.length) return undefined;
    const frame = requestAnimationFrame(() => setCount(count + ROWS_PER_FRAME));
    return () => cancelAnimationFrame(frame);
  }, [count, rows]);

  return (
    <div className="tl-sup-b" aria-label={t(texts.supersededList)} inert>
      {rows.length === 0 && <div className="tl-sup-meta">{t(texts.supersededEmpty)}</div>}
      <EditContext value={undefined}>
        <RunFoldContext value={ALL_OPEN}>
          <LiveRunContext value={ALL_OVER}>
            {rows.slice(0, count).map((row) => (
              <div key={row.key} className="tl-sup-row" data-kind={row.kind}>
                <RowView row={row} renderers={renderers} />
              </div>
            ))}
          </LiveRunContext>
        </RunFoldContext>
      </EditContext>
    </div>
  );
}

/** The list keeps an open row in the page, if there is a list. */
function useOpen(rowKey: string): [isOpen: boolean, set: (isOpen: boolean) => void] {
  const loader = use(SupersededContext);
  const own = useState(false);
  if (!loader) return own;
  return [loader.open.isOpen(rowKey), (isOpen) => loader.open.set(rowKey, isOpen)];
}

interface DiscardedRecords {
  rows: readonly TimelineRow[] | undefined;
  isLoading: boolean;
  hasFailed: boolean;
  retry: () => void;
}

/** Loads them once the row has been opened, and keeps them. */
function useDiscardedRows(
  loader: SupersededLoader | undefined,
  { key, fromSeq, newSeq }: Row,
  isOpen: boolean,
): DiscardedRecords {
  const latestLoader = useLatest(loader);
  const [rows, setRows] = useState(() => loader?.cache.get(key));
  const [hasFailed, setHasFailed] = useState(false);
  const [wasOpened, setWasOpened] = useState(isOpen);
  if (isOpen && !wasOpened) setWasOpened(true);

  // Closing the row stops nothing, so that opening it again need not begin anew.
  const isLoading = wasOpened && !rows && !hasFailed;
  useEffect(() => {
    if (!isLoading) return;
    latestLoader.current?.load(fromSeq, newSeq).then(
      (loaded) => {
        latestLoader.current?.cache.set(key, loaded);
        setRows(loaded);
      },
      () => setHasFailed(true),
    );
  }, [isLoading, latestLoader, key, fromSeq, newSeq]);

  return { rows, isLoading, hasFailed, retry: () => setHasFailed(false) };
}
