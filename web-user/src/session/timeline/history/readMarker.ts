export interface ReadMarkerOptions {
  /** The newest seq of the session. */
  latestSeq: () => number;
  /** Whether the user has the end of the transcript before their eyes. */
  isEndInView: () => boolean;
  /** Tells a part of the app how far the user has read. False: nobody listens there yet. */
  listeners: readonly ((seq: number) => boolean)[];
  /** At most one report in this time, however fast rows arrive. */
  intervalMs?: number;
}

export interface ReadMarker {
  /** Something has changed that may mean more is read. */
  update: () => void;
  stop: () => void;
}

/** Reports how far a session is read, and nothing twice. */
export function createReadMarker({
  latestSeq,
  isEndInView,
  listeners,
  intervalMs = 1000,
}: ReadMarkerOptions): ReadMarker {
  /** What each listener knows. */
  const reported = listeners.map(() => 0);
  let reportedAtMs = -Infinity;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const hasNews = () => reported.some((seq) => seq < latestSeq());

  function report(): void {
    timer = undefined;
    if (!hasNews() || !isEndInView()) return;
    reportedAtMs = performance.now();
    const seq = latestSeq();
    for (const [position, tell] of listeners.entries()) {
      if ((reported[position] ?? 0) < seq && tell(seq)) reported[position] = seq;
    }
  }

  return {
    update() {
      if (timer !== undefined || !hasNews()) return;
      const waitMs = reportedAtMs + intervalMs - performance.now();
      if (waitMs <= 0) report();
      else timer = setTimeout(report, waitMs);
    },
    stop: () => clearTimeout(timer),
  };
}
