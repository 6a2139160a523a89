import { serviceNow } from '@qd/browser/serviceClock.ts';
import { isUsageLimitStop } from '@qd/core/domain/notices/autoResume.ts';
import type { ErrorRow } from '@qd/core/timeline/rows.ts';
import { useState } from 'react';
import { useLang, useT } from '#kit/text/useT.ts';
import { localizeLimitReset } from './localizeLimitReset.ts';
import { scrubUpstreamHost, type ErrorText } from './scrubUpstreamHost.ts';

/** What an error says to the user. */
export function useErrorText(row: ErrorRow): ErrorText;
export function useErrorText(row: ErrorRow | undefined): ErrorText | undefined;
export function useErrorText(row: ErrorRow | undefined): ErrorText | undefined {
  const t = useT();
  const locale = useLang();
  const [shownAtMs] = useState(serviceNow);
  if (!row) return undefined;

  const { text, detail } = row.msg
    ? { text: t(row.msg), detail: row.detail }
    : scrubUpstreamHost(row.text, locale);
  if (!isUsageLimitStop(row)) return { text, detail };
  return { text: localizeLimitReset(text, shownAtMs, { locale }), detail };
}
