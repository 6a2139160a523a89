import type { OlderPage } from '@qd/core/realtime/subscription/historyWindow.ts';
import { createAskAgain } from '#app/services/askAgain.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';

export interface OlderHistoryOptions {
  /** Loads one page. */
  load: () => Promise<OlderPage>;
  /** Whether the user is about to see the first of the loaded rows. */
  isNearTop: () => boolean;
}

export interface OlderHistoryLoader {
  /** The view has moved, or rows have come. */
  update: () => void;
  stop: () => void;
}

/** Loads older pages of a session while the user is near its top. */
export function createOlderHistoryLoader({
  load,
  isNearTop,
}: OlderHistoryOptions): OlderHistoryLoader {
  /** A page is on its way, or couldn't be loaded just now. */
  let isBusy = false;
  let isStopped = false;
  const again = createAskAgain(sharedScheduler(), () => {
    isBusy = false;
    update();
  });

  function update(): void {
    if (!isBusy && !isStopped && isNearTop()) void loadPage();
  }

  async function loadPage(): Promise<void> {
    isBusy = true;
    try {
      const { hasMoreBefore } = await load();
      again.done();
      // Once the rows are laid out, the view may still be near the top.
      if (hasMoreBefore) requestAnimationFrame(update);
      isBusy = false;
    } catch (error) {
      if (!isStopped) again.failed(error);
    }
  }

  return {
    update,
    stop() {
      isStopped = true;
      again.done();
    },
  };
}
