import { serviceNow } from '@qd/browser/serviceClock.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { shortAgo } from '#app/session-lists/index.ts';
import type { Translate } from '#kit/text/useT.ts';

/** How long ago, in as few letters as will do. Empty without a readable time. */
export function timeAgo(iso: string | undefined, t: Translate, nowMs = serviceNow()): string {
  return parseTimeMs(iso) === undefined ? '' : shortAgo(iso, t, nowMs);
}
