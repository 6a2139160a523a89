import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { useCallback, useState, type ReactNode, type Ref } from 'react';
import { useT } from '#kit/text/useT.ts';
import { MarkdownEnvProvider, type MarkdownEnv } from '#kit/markdown/index.ts';
import { classNames, useLatest } from '#kit/ui/index.ts';
import { emptyKeyList } from '../emptyState.ts';
import type { FindBarProps } from '#app/find/index.ts';
import type { RowClassifier } from '../rows/rowClass.ts';
import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { EMPTY_STREAM, type StreamSource } from '../stream/streamSource.ts';
import { timelineTexts } from '../timelineTexts.ts';
import './list.css';
import { ListBody } from './ListBody.tsx';
import type { SizeCache } from './sizeCache.ts';
import type { TimelineHandle } from './timelineHandle.ts';

export interface TimelineListProps extends Pick<FindBarProps, 'registerFind' | 'partialHistory'> {
  /** The session. Another one gets a list of its own. */
  listId: string;
  rows: readonly TimelineRow[];
  /** The user's messages that are on their way. */
  after?: readonly TimelineRow[];
  stream?: StreamSource;
  sizes: SizeCache;
  /** Stands behind what the agent writes. */
  tail?: ReactNode;
  /** Rows that stay in the page wherever the user scrolls. */
  keptKeys?: readonly string[];
  renderers: RowRendererMap;
  rowClass?: RowClassifier;
  markdown?: MarkdownEnv;
  /** Called once the list has a width. */
  onReady?: (scrollElement: HTMLElement) => void;
  /** Only shows: takes neither focus nor input, but scrolls. */
  inert?: boolean;
  className?: string;
  /** Empty until the list has a width. */
  ref?: Ref<TimelineHandle>;
}

const NO_ROWS: readonly TimelineRow[] = [];
const PLAIN_MARKDOWN: MarkdownEnv = {};

/** A column of rows, of which only those around the view are in the page. */
export function TimelineList({
  listId,
  after = NO_ROWS,
  stream = EMPTY_STREAM,
  keptKeys = emptyKeyList,
  markdown = PLAIN_MARKDOWN,
  onReady,
  inert = false,
  className,
  ref,
  ...list
}: TimelineListProps) {
  const t = useT();
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);
  const latestOnReady = useLatest(onReady);
  const awaitWidth = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return undefined;
      return onceWide(element, () => {
        setScrollElement(element);
        latestOnReady.current?.(element);
      });
    },
    [latestOnReady],
  );

  return (
    <div
      ref={awaitWidth}
      className={classNames('tl-scroll', className)}
      data-timeline={listId}
      role="region"
      aria-label={t(timelineTexts.chat)}
      tabIndex={inert ? -1 : 0}
    >
      {scrollElement && (
        <MarkdownEnvProvider value={markdown}>
          <ListBody
            {...list}
            key={listId}
            ref={ref}
            scrollElement={scrollElement}
            after={after}
            stream={stream}
            keptKeys={keptKeys}
            inert={inert}
          />
        </MarkdownEnvProvider>
      )}
    </div>
  );
}

/** Calls back when the element has a width, which may be at once. Returns the end of the wait. */
function onceWide(element: HTMLElement, onWide: () => void): () => void {
  const observer = new ResizeObserver(check);

  function check(): void {
    if (element.clientWidth === 0) return;
    observer.disconnect();
    onWide();
  }

  observer.observe(element);
  check();
  return () => observer.disconnect();
}
