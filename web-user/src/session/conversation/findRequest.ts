import { selectPendingApprovals } from '@qd/core/stores/approvals.ts';
import { createAskAgain } from '#app/services/askAgain.ts';
import type { ConversationParts } from './board.ts';

/**
 * Reads older history while the session waits for the user and nothing shows what for: the request may be
 * older than what was loaded. Returns the end.
 */
export function findRequest(parts: ConversationParts): () => void {
  const { app, sessionId, board, scheduler } = parts;
  const { realtime, stores } = app;
  const again = createAskAgain(scheduler, () => void read());
  let isReading = false;
  let isStopped = false;

  function isMissing(): boolean {
    const { session, historyReady } = board.getState();
    const { approvals } = stores;
    const isAsked =
      selectPendingApprovals(sessionId)(approvals.getState()).length > 0 ||
      Object.hasOwn(approvals.getState().localPendingBySession, sessionId);
    const hasMore = realtime.historyWindow(sessionId)?.hasMoreBefore === true;
    return !isStopped && historyReady && session?.state === 'waiting' && !isAsked && hasMore;
  }

  async function read(): Promise<void> {
    if (isReading || !isMissing()) return;
    isReading = true;
    try {
      while (isMissing()) {
        await realtime.loadOlder(sessionId);
      }
      again.done();
    } catch (error) {
      if (!isStopped) again.failed(error);
    }
    isReading = false;
  }

  const stop = board.subscribe((now, before) => {
    const isSame =
      now.session === before.session &&
      now.historyReady === before.historyReady &&
      now.conn === before.conn;
    if (!isSame) void read();
  });
  void read();
  return () => {
    isStopped = true;
    again.done();
    stop();
  };
}
