import { createReportQueue } from '../page/reportQueue.ts';
import { sourceOfCall } from '../page/source.ts';
import { type PageReport, watchPage, type WatchOptions } from '../page/watchPage.ts';
import type { Session } from '../protocol.ts';

/** The scripts here are kept from the page's own by a world of this name. */
const WORLD = 'shell';

/** Puts the script into each document that the session's frames load from now on. */
export function installWatch(session: Session, options: WatchOptions): Promise<unknown> {
  return session.send('Page.addScriptToEvaluateOnNewDocument', {
    source: sourceOfCall(watchPage, options, createReportQueue),
    worldName: WORLD,
    runImmediately: true,
  });
}

/**
 * Hears what the main frame's current document reports, until it goes. One call after the other
 * waits in the page: the alternative, a binding, would need `Runtime.enable`, by which sites tell
 * that somebody looks in.
 */
export async function readReports(
  session: Session,
  mainFrameId: string,
  onReport: (report: PageReport) => void,
): Promise<void> {
  try {
    const { executionContextId } = await session.send('Page.createIsolatedWorld', {
      frameId: mainFrameId,
      worldName: WORLD,
    });
    for (;;) {
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
        expression: 'nextReports()',
        contextId: executionContextId,
        awaitPromise: true,
        returnByValue: true,
      });
      if (exceptionDetails) return;
      for (const report of result.value as PageReport[]) onReport(report);
    }
  } catch {
    // The document has gone; the next one starts a new reader.
  }
}
