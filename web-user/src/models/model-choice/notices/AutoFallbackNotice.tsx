/*
 * Shows a banner when the service has changed a session's model source by itself, or when the
 * session reports its fallback as exhausted. The exhausted state comes from the session and takes
 * precedence; a switch is read from the session's timeline rows. Closing the banner stores the key
 * of that one event in the component, so a later event shows again.
 */
import type { Session } from '@qd/contracts/session.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import type { SourceFallback, TimelineRow } from '@qd/core/timeline/rows.ts';
import { useState } from 'react';
import { useModelConfig } from '#app/accounts/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Icon, IconButton } from '#kit/ui/index.ts';
import { configuredSourceName } from '../sourceNames.ts';
import { fallbackTexts as texts } from './noticeTexts.ts';

/** Tells that the service has taken another source by itself, until the user writes again. */
export function AutoFallbackNotice({ session }: { session: Session }) {
  const { session_id, source_fallback: fallback } = session;
  const t = useT();
  const { stores } = useAppServices();
  const row = useStore(stores.rows, (state) => lastFallbackRow(selectRows(session_id)(state)));
  const [dismissed, setDismissed] = useState<string>();

  const isExhausted = fallback?.exhausted === true;
  // Past this point a row exists unless the state is exhausted, which the `row!` below relies on.
  if (!isExhausted && !row) return null;
  // The count of tried sources is part of the key: closing at `exhausted|2` hides the banner until
  // a third has been tried.
  const key = isExhausted ? `exhausted|${fallback.tried?.length ?? 0}` : row!.key;
  if (dismissed === key) return null;

  return (
    <Banner
      tone={isExhausted ? 'warning' : 'info'}
      action={
        <IconButton
          size="sm"
          icon={<Icon name="close" size={14} />}
          label={t(commonWords.close)}
          onClick={() => setDismissed(key)}
        />
      }
    >
      {isExhausted ? t(texts.exhausted) : <FallbackText {...row!.fallback!} />}
    </Banner>
  );
}

function FallbackText({ reason, from, to }: SourceFallback) {
  const t = useT();
  const config = useModelConfig();
  // A missing source is looked up as an empty one, so a name is still asked for.
  const nameOf = (source: typeof from) => configuredSourceName(source ?? {}, config, t);
  return reason === 'auto_fallback_restore'
    ? t(texts.restored, { name: nameOf(to) })
    : t(texts.switched, { from: nameOf(from), to: nameOf(to) });
}

/** The latest switch of the model, if the service made it and the user hasn't written since. */
function lastFallbackRow(rows: readonly TimelineRow[]) {
  // Stops at the latest message or model switch, whichever is later. A message marked as an
  // automatic resume doesn't count as the user writing.
  const last = rows.findLast(
    (row) =>
      (row.kind === 'user' && !row.autoResume) ||
      (row.kind === 'status' && row.modelSwitch !== undefined),
  );
  // A switch without `fallback` ends the search too, so an older fallback before it isn't shown.
  return last?.kind === 'status' && last.fallback ? last : undefined;
}
