import { isTrustedOrigin } from '../page/trustedOrigin.ts';
import { isSafeExternalUrl } from '../ipc/validate.ts';

export interface WindowOpenRequest {
  url: string;
  /** Empty when the page hides it. */
  referrer: string;
}

const APP_OPEN_INTERVAL_MS = 1000;
const UNTRUSTED_OPEN_INTERVAL_MS = 3000;
const UNTRUSTED_OPEN_WINDOW_MS = 60_000;
const UNTRUSTED_OPEN_MAX_PER_WINDOW = 5;

/**
 * Decides which of a page's requests for a new window the system browser gets. The interface may
 * open links as fast as a user clicks, frames embedded in it only now and then. One per window.
 */
export function createWindowOpenPolicy(testUrl?: string) {
  const takeFrameQuota = createFrameQuota();
  let lastAppOpenMs = -Infinity;

  return ({ url, referrer }: WindowOpenRequest, nowMs: number): boolean => {
    const isFromFrame = referrer !== '' && !isTrustedOrigin(referrer, testUrl);
    if (isFromFrame) return isWebUrl(url) && takeFrameQuota(nowMs);

    if (!isSafeExternalUrl(url) || nowMs - lastAppOpenMs < APP_OPEN_INTERVAL_MS) return false;
    lastAppOpenMs = nowMs;
    return true;
  };
}

/** How often pages from outside may open the system browser: a pause each time, and a few a minute. */
export function createFrameQuota(): (nowMs: number) => boolean {
  let openedMs: number[] = [];

  return (nowMs) => {
    openedMs = openedMs.filter((openMs) => nowMs - openMs < UNTRUSTED_OPEN_WINDOW_MS);
    const sinceLastMs = nowMs - (openedMs.at(-1) ?? -Infinity);
    const isSpent = openedMs.length >= UNTRUSTED_OPEN_MAX_PER_WINDOW;
    if (isSpent || sinceLastMs < UNTRUSTED_OPEN_INTERVAL_MS) return false;
    openedMs.push(nowMs);
    return true;
  };
}

function isWebUrl(url: string): boolean {
  const protocol = URL.parse(url)?.protocol;
  return protocol === 'http:' || protocol === 'https:';
}
