import { selectRows } from '@qd/core/stores/rows.ts';
import { useEffect, useRef, useState, type RefObject } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { scrollToTimelineItem, type TimelineHandle } from '../../timeline/index.ts';

/** So long the list may take to lay out what has arrived. */
const MAX_FRAMES = 30;
const PAGING_RETRY_MS = 3000;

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

  const pagedFor = useRef<string>(undefined);
  useEffect(() => {
    const history = realtime.historyWindow(sessionId);
    const isOlder = history?.hasMoreBefore && history.minSeq !== null && history.minSeq > seq;
    if (!isPending || !isOlder || pagedFor.current === jump) return;
    pagedFor.current = jump;
    realtime.loadOlderUntil(sessionId, seq).catch(() => {
      // Until then the jump makes do with the rows that there are.
      setTimeout(() => {
        if (pagedFor.current === jump) pagedFor.current = undefined;
      }, PAGING_RETRY_MS);
    });
  }, [realtime, sessionId, seq, jump, isPending, isHistoryReady, rowCount]);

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
