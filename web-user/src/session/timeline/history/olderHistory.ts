import type { OlderPage } from '@qd/core/realtime/subscription/historyWindow.ts';

const FIRST_RETRY_MS = 3000;
const LONGEST_RETRY_MS = 15_000;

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

/** Loads older pages of a session while the user is near its top, and tries again after failures. */
export function createOlderHistoryLoader({
  load,
  isNearTop,
}: OlderHistoryOptions): OlderHistoryLoader {
  let isBusy = false;
  let isStopped = false;
  let failures = 0;
  let retryAtMs = -Infinity;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function update(): void {
    if (isBusy || isStopped || !isNearTop()) return;
    const waitMs = retryAtMs - performance.now();
    if (waitMs <= 0) {
      void loadPage();
    } else {
      clearTimeout(timer);
      timer = setTimeout(update, waitMs);
    }
  }

  async function loadPage(): Promise<void> {
    isBusy = true;
    try {
      const { hasMoreBefore } = await load();
      failures = 0;
      // Once the rows are laid out, the view may still be near the top.
      if (hasMoreBefore) requestAnimationFrame(update);
      isBusy = false;
    } catch {
      failures += 1;
      const delayMs = Math.min(LONGEST_RETRY_MS, FIRST_RETRY_MS * 2 ** (failures - 1));
      retryAtMs = performance.now() + delayMs;
      isBusy = false;
      update();
    }
  }

  return {
    update,
    stop() {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
