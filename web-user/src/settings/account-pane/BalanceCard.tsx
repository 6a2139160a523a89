/*
 * Shows the account's balance with a way to top it up, and tells four outcomes of one request
 * apart. While it runs, `Amount` shows an ellipsis; a balance shows as a sum; NOT_FOUND shows no
 * sum but keeps the billing note; other failures show an alert with a retry. An account whose
 * platform source is disabled gets no card at all. Without a top-up address the link becomes a
 * disabled button, and the note says why.
 */
import { BRAND } from '@qd/brand/brand.ts';
import type { Balance } from '@qd/contracts/models.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { localeOf } from '@qd/core/language.ts';
import { accountTexts as texts } from '#account/accountTexts.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import {
  Button,
  buttonClass,
  disabledClickProps,
  formatDateTime,
  formatUsd,
} from '#kit/ui/index.ts';
import { isPlatformSourceDisabled } from '#models/model-sources/assistant-model/index.ts';

/** The money from which models are paid. Some accounts can't use it, and don't see it. */
export function BalanceCard({ topUpUrl = BRAND.links.topUp }: { topUpUrl?: string | undefined }) {
  const t = useT();
  const { call } = useSettingsEnv();
  const { data, error, reload } = useAsyncData(() => call('account.GetBalance', {}), []);
  // Stands after the hooks, which must run in the same order on every render. Until the refusal
  // arrives, the card is visible in its loading state.
  if (isPlatformSourceDisabled(error)) return null;
  return (
    <div className="sp-pay">
      <div className="hd">
        {t(texts.balanceTitle)}
        {topUpUrl ? (
          <ExternalLink className={buttonClass({ variant: 'ghost', size: 'sm' })} href={topUpUrl}>
            {t(texts.topup)}
          </ExternalLink>
        ) : (
          <Button
            variant="ghost"
            size="sm"
            data-tip={t(texts.topupOff)}
            {...disabledClickProps(true, () => undefined)}
          >
            {t(texts.topup)}
          </Button>
        )}
      </div>
      <Amount balance={data} error={error} onRetry={() => void reload()} />
      {(data || isApiErrorCode(error, 'NOT_FOUND')) && (
        <small>
          {t(texts.billedByUsage)}
          {data?.stale && <StaleNote time={data.updated_at} />}
          {!topUpUrl && ` · ${t(texts.topupOff)}`}
        </small>
      )}
    </div>
  );
}

interface AmountProps {
  balance: Balance | undefined;
  error: unknown;
  onRetry: () => void;
}

/**
 * The order of the checks matters: a balance that is there wins over an error, and a missing error
 * without a balance means that the answer is still due.
 */
function Amount({ balance, error, onRetry }: AmountProps) {
  const t = useT();
  if (balance) {
    // A balance that comes without a figure counts as zero.
    return (
      <span className="sum">
        <b>{formatUsd(balance.balance_usd ?? 0)}</b>USD
      </span>
    );
  }
  if (error === undefined) return <span>…</span>;
  // No balance on record is not a failure, so there is no alert and nothing to retry.
  if (isApiErrorCode(error, 'NOT_FOUND')) return null;
  return (
    <span role="alert">
      {t(texts.balanceErr)}{' '}
      <button type="button" className="link" onClick={onRetry}>
        {t(commonWords.retry)}
      </button>
    </span>
  );
}

/**
 * A component of its own, so that the language hook runs just where an outdated figure is shown.
 */
function StaleNote({ time }: { time: string | undefined }) {
  const t = useT();
  const locale = localeOf(useLang());
  return t(texts.maybeStale, { time: formatDateTime(time, { locale }) });
}
