/*
 * Turns a quota into one sentence for the row, or an empty string when there is nothing to report.
 * A limit is worded by its window and reset time, other states by their status, and a stale result
 * wraps whichever sentence came out.
 */
import type { ManagedQuota } from '@qd/contracts/modelSources.ts';
import { localeOf } from '@qd/core/language.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatMessage, type Language } from '@qd/core/text.ts';
import { formatDateTime } from '#kit/ui/index.ts';
import { platformTexts as texts, quotaStatusTexts, quotaWindowTexts } from './platformTexts.ts';

/** Why the plan's key can't be used just now, and until when. Empty while it can. */
export function managedQuotaText(
  quota: ManagedQuota,
  byokId: string | undefined,
  language: Language,
): string {
  // Both ids must be known to differ. If either is missing, the quota is taken to be about this
  // key.
  const isOtherKey = quota.byok_id && byokId && quota.byok_id !== byokId;
  if (!quota.enabled || quota.state === 'ok' || isOtherKey) return '';

  const text =
    quota.state === 'limited'
      ? limitText(quota, language)
      : formatMessage(lookUp(quotaStatusTexts, quota.status) ?? texts.unavailable, language);
  return quota.stale ? formatMessage(texts.staleQuota, language, { text }) : text;
}

function limitText({ limited_window, resets_at }: ManagedQuota, language: Language): string {
  const windowText = lookUp(quotaWindowTexts, limited_window) ?? texts.anyWindow;
  const window = formatMessage(windowText, language);
  if (!resets_at) return formatMessage(texts.limitReached, language, { window });
  const time = formatDateTime(resets_at, { locale: localeOf(language) });
  return formatMessage(texts.limitReachedUntil, language, { window, time });
}
