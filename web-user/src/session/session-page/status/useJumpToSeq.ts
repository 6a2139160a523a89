import { selectRows } from '@qd/core/stores/rows.ts';
import { useEffect, useRef, useState, type RefObject } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { createReader, type Reader } from '#app/services/reader.ts';
import { useStore } from '#app/useStore.ts';
import { scrollToTimelineItem, type TimelineHandle } from '../../timeline/index.ts';

/** So long the list may take to lay out what has arrived. */
const MAX_FRAMES = 30;

export interface JumpToSeqOptions {
  sessionId: string;
  timeline: RefObject<TimelineHandle | null>;
  /** The address is this session's. */
  isEnabled: boolean;
  /** Of the session, once that is known. */
  lastSeq: number | undefined;
  /** Whatever there is of the history is there. */
  isHistoryReady: boolean;
}

/** Goes to the event that the address names by `?seq=`, once for each time that it is opened. */
export function useJumpToSeq(options: JumpToSeqOptions): void {
  const { sessionId, timeline, isEnabled, lastSeq, isHistoryReady } = options;
  const { realtime, stores } = useAppServices();
  const { search, key } = useLocation();
  const seq = Number(new URLSearchParams(search).get('seq') ?? Number.NaN);
  const jump = `${key}:${sessionId}:${seq}`;
  const [reached, setReached] = useState<string>();
  const isPending = isEnabled && Number.isFinite(seq) && lastSeq !== undefined && reached !== jump;
  // Rows that arrive later may be those that the jump leads to.
  const rowCount = useStore(stores.rows, (state) =>
    isPending ? selectRows(sessionId)(state).length : 0,
  );

  const paging = useRef<{ jump: string; reader: Reader }>(undefined);
  useEffect(() => {
    const history = realtime.historyWindow(sessionId);
    const isOlder = history?.hasMoreBefore && history.minSeq !== null && history.minSeq > seq;
    if (!isPending || !isOlder || paging.current?.jump === jump) return;
    paging.current?.reader.stop();
    const reader = createReader({
      read: () => realtime.loadOlderUntil(sessionId, seq),
      take: () => {},
      // Until it works, the jump makes do with the rows that there are.
      fail: () => {},
    });
    paging.current = { jump, reader };
    void reader.read();
  }, [realtime, sessionId, seq, jump, isPending, isHistoryReady, rowCount]);

  useEffect(() => () => paging.current?.reader.stop(), []);

  const endFlash = useRef<() => void>(undefined);
  useEffect(() => () => endFlash.current?.(), []);
  useEffect(() => {
    if (!isPending) return undefined;
    const target = Math.min(seq, lastSeq);
    let framesLeft = MAX_FRAMES;
    let frame = 0;

    function tryToJump(): void {
      const handle = timeline.current;
      // The last events may have no row of their own.
      const isThere = handle && (handle.maxSeq() >= target || (isHistoryReady && framesLeft === 0));
      const rowKey = isThere ? handle.keyAtSeq(seq) : undefined;
      if (handle && rowKey !== undefined && handle.scrollToKey(rowKey, 'center')) {
        endFlash.current?.();
        endFlash.current = scrollToTimelineItem(handle, rowKey);
        setReached(jump);
      } else if (framesLeft > 0) {
        framesLeft -= 1;
        frame = requestAnimationFrame(tryToJump);
      }
    }
    tryToJump();
    return () => cancelAnimationFrame(frame);
  }, [timeline, seq, lastSeq, jump, isPending, isHistoryReady, rowCount]);
}
