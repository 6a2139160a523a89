import { onePer } from '@qd/core/onePer.ts';
import { endsWithThought } from '@qd/core/domain/rows/thinkSeg.ts';
import type { AnswerChunkRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import {
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useState,
  type ReactNode,
  type Ref,
} from 'react';
import { FindBar, type FindBarProps, type FindTarget } from '#app/find/index.ts';
import { scriptLang } from '#kit/text/scriptLang.ts';
import { useLang } from '#kit/text/useT.ts';
import { classNames, useLatest } from '#kit/ui/index.ts';
import { useRowCopy } from '../find/useRowCopy.ts';
import { useSelectedRow } from '../find/useSelectedRow.ts';
import { renderCounters } from '../renderCounters.ts';
import type { RowClassifier } from '../rows/rowClass.ts';
import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { RowView } from '../rows/RowView.tsx';
import { AnswerChunkView } from '../stream/AnswerChunkView.tsx';
import { StreamChunkCache } from '../stream/StreamChunkCache.ts';
import { StreamSlotView } from '../stream/StreamSlotView.tsx';
import { readStreamSlots, streamSlots } from '../stream/streamSlots.ts';
import { useStreamed, type StreamSource } from '../stream/streamSource.ts';
import { createAnswerRefs } from './answerRefs.ts';
import { createEndKeeper } from './endKeeper.ts';
import { entryText } from './entryText.ts';
import { createListEntries } from './listEntries.ts';
import { ListItem } from './ListItem.tsx';
import type { SizeCache } from './sizeCache.ts';
import { createSizeRecorder } from './sizeRecorder.ts';
import { createTimelineHandle, type TimelineHandle } from './timelineHandle.ts';
import { useFocusedRow } from './useFocusedRow.ts';
import { useRowVirtualizer } from './useRowVirtualizer.ts';
import { useSliding } from './useSliding.ts';
import { useToggling } from './useToggling.ts';

export interface ListBodyProps extends Pick<FindBarProps, 'registerFind' | 'partialHistory'> {
  scrollElement: HTMLElement;
  rows: readonly TimelineRow[];
  after: readonly TimelineRow[];
  stream: StreamSource;
  sizes: SizeCache;
  tail?: ReactNode;
  keptKeys: readonly string[];
  renderers: RowRendererMap;
  rowClass?: RowClassifier;
  /** The rows take no input, and nothing is looked for in them. */
  inert: boolean;
  ref?: Ref<TimelineHandle>;
}

/** Up to this width the space before and behind the rows is smaller. */
const NARROW_WIDTH = 560;

/** Rows are drawn with each event, and each one's language is found once. */
const answerLang = onePer(({ markdown }: AnswerChunkRow) => ({ lang: scriptLang(markdown) }));

const isMessage = ({ kind }: TimelineRow) => kind === 'user';

/** The rows of a transcript in one column, which opens at its end and follows it. */
export function ListBody({
  scrollElement,
  rows,
  after,
  stream,
  sizes,
  tail,
  keptKeys,
  renderers,
  rowClass,
  registerFind,
  partialHistory,
  inert,
  ref,
}: ListBodyProps) {
  renderCounters().chatViewRenders += 1;

  const [chunks] = useState(() => new StreamChunkCache());
  const lastTurnId = rows.at(-1)?.turnId;
  const slotsText = useStreamed(stream, (state) => streamSlots(state, chunks, lastTurnId));
  const hasTail = tail !== undefined && tail !== null && tail !== false;
  const [entriesOf] = useState(createListEntries);
  const entries = useMemo(
    () => entriesOf({ rows, slots: readStreamSlots(slotsText), hasTail, after }),
    [entriesOf, rows, slotsText, hasTail, after],
  );
  const { keys, steadyKeys, liveIndexes } = entries;

  const selectedRow = useSelectedRow(scrollElement);
  const focusedRow = useFocusedRow(scrollElement);
  const pinned = useMemo(() => {
    const chosen = [...keptKeys, selectedRow, focusedRow].filter((key) => key !== undefined);
    const indexes = chosen.map((key) => keys.indexOf(key));
    return [...indexes.filter((index) => index !== -1), ...liveIndexes];
  }, [keptKeys, selectedRow, focusedRow, keys, liveIndexes]);

  const [recorder] = useState(() => createSizeRecorder(sizes, scrollElement.clientWidth));
  const [knownSizes] = useState(() => sizes.read(scrollElement.clientWidth) ?? {});
  const [isNarrow, setIsNarrow] = useState(() => scrollElement.clientWidth <= NARROW_WIDTH);
  const isToggling = useToggling(scrollElement);
  const lastMessage = useMemo(
    () => (after.findLast(isMessage) ?? rows.findLast(isMessage))?.key,
    [rows, after],
  );
  const { virtualizer, indexes } = useRowVirtualizer({
    scrollElement,
    keys: steadyKeys,
    pinned,
    padding: isNarrow ? 20 : 24,
    sizes: knownSizes,
    keepsEnd: !isToggling,
    onMeasured(key, height) {
      recorder.note(key, height);
      keeper.onRowResized();
    },
  });
  const [keeper] = useState(() => createEndKeeper(virtualizer, scrollElement));
  useLayoutEffect(() => keeper.onToggling(isToggling), [keeper, isToggling]);
  useLayoutEffect(() => keeper.onNewRows(steadyKeys), [keeper, steadyKeys]);
  useSliding(scrollElement, steadyKeys);

  useEffect(() => {
    scrollElement.addEventListener('scroll', keeper.onScroll, { passive: true });
    const observer = new ResizeObserver(() => {
      keeper.onResized();
      const { clientWidth: width } = scrollElement;
      if (width === 0) return;
      recorder.setWidth(width);
      setIsNarrow(width <= NARROW_WIDTH);
    });
    observer.observe(scrollElement);
    return () => {
      scrollElement.removeEventListener('scroll', keeper.onScroll);
      observer.disconnect();
    };
  }, [scrollElement, keeper, recorder]);

  const latest = useLatest({ rows, entries });
  useImperativeHandle(
    ref,
    () => createTimelineHandle({ virtualizer, scrollElement, keeper, latest }),
    [virtualizer, scrollElement, keeper, latest],
  );
  useEffect(() => () => recorder.save(latest.current.entries.rowKeyOf), [recorder, latest]);

  const language = useLang();
  const findTarget = useMemo(
    (): FindTarget => ({
      keys: steadyKeys,
      container: scrollElement,
      reveal: (index) => keeper.jumpTo(index, 'center'),
      textAt: (index, isRough) =>
        entryText(entries.at(index), { language, state: stream.get(), chunks, isRough }),
    }),
    [steadyKeys, scrollElement, keeper, entries, language, stream, chunks],
  );
  useRowCopy(findTarget);

  const [answerRefs] = useState(createAnswerRefs);
  return (
    <>
      {!inert && (
        <FindBar target={findTarget} registerFind={registerFind} partialHistory={partialHistory} />
      )}
      {/* Not the list around it: the wheel passes over what is inert. */}
      <div className="tl-sizer" ref={virtualizer.containerRef} inert={inert}>
        {indexes.map((index) => {
          const entry = entries.at(index);
          const rowKey = keys[index];
          if (!entry || rowKey === undefined) return null;
          const place = { index, rowKey, ref: virtualizer.measureElement };

          switch (entry.type) {
            case 'row': {
              const { row } = entry;
              return (
                <ListItem
                  {...place}
                  key={steadyKeys[index]}
                  kind={row.kind}
                  lang={row.kind === 'answerChunk' ? answerLang(row).lang : undefined}
                  className={classNames(
                    rowClass?.(row),
                    row.key === lastMessage && 'is-last-message',
                  )}
                >
                  {row.kind === 'answerChunk' ? (
                    <AnswerChunkView
                      stream={stream}
                      renderers={renderers}
                      chunk={row}
                      cache={chunks}
                      refs={answerRefs.refsAt(rows, index)}
                    />
                  ) : (
                    <RowView row={row} renderers={renderers} />
                  )}
                </ListItem>
              );
            }
            case 'slot': {
              const { slot } = entry;
              return (
                <ListItem
                  {...place}
                  key={steadyKeys[index]}
                  kind={slot.kind}
                  className={rowClass?.(slot)}
                  streaming
                >
                  {slot.kind === 'answerChunk' ? (
                    <AnswerChunkView stream={stream} chunk={slot} cache={chunks} />
                  ) : (
                    <StreamSlotView
                      stream={stream}
                      slot={slot}
                      cache={chunks}
                      isAfterThought={index === rows.length && endsWithThought(rows)}
                    />
                  )}
                </ListItem>
              );
            }
            case 'tail':
              return (
                <ListItem {...place} key={steadyKeys[index]} kind="tail">
                  {tail}
                </ListItem>
              );
          }
        })}
      </div>
    </>
  );
}
