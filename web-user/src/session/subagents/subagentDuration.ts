/*
 * Words a duration for the interface, rounding before it splits, so 59,600 ms becomes "1m 0s" and
 * not "60s".
 */
import type { Translate } from '#kit/text/useT.ts';
import { subagentTexts as texts } from './subagentTexts.ts';

export function subagentDuration(ms: number, t: Translate): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  if (seconds < 60) return t(texts.seconds, { s: seconds });
  return t(texts.minSec, { m: Math.floor(seconds / 60), s: seconds % 60 });
}
