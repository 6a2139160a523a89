export interface ReportQueue<Report> {
  report: (report: Report) => void;
  /** Those not yet fetched; waits for one when there is none. */
  next: () => Promise<Report[]>;
}

/**
 * Keeps what a page script has to tell until the runtime asks, which it does again after each answer.
 * Pages get this function's source: it must stand alone.
 */
export function createReportQueue<Report>(): ReportQueue<Report> {
  let unread: Report[] = [];
  let deliver: ((reports: Report[]) => void) | null = null;

  function flush(): void {
    if (!deliver || unread.length === 0) return;
    deliver(unread);
    deliver = null;
    unread = [];
  }

  return {
    report(report) {
      unread.push(report);
      flush();
    },
    next: () =>
      new Promise((resolve) => {
        deliver = resolve;
        flush();
      }),
  };
}
