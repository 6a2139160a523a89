/*
 * Shows the cloud server of an account, or that there is none and what choosing a plan would
 * bring. The subscription comes from the parent, so a retry here reloads it for the parent as
 * well. `CloudServerCard` sorts the data into unknown, no server and server; `Server` then joins
 * the subscription, its plan and the live environment into a price line and a status line. The
 * button leads to the same pane in each case and differs in its label and weight.
 */
import { BRAND } from '@qd/brand/brand.ts';
import type { Plan, SubscriptionDetail } from '@qd/contracts/billing.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import { localeOf } from '@qd/core/language.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { accountTexts as texts } from '#account/accountTexts.ts';
import {
  cloudServerTexts,
  ENVIRONMENT_STATE_LABELS,
  OS_FAMILY_NAMES,
  PENDING_OPERATION_LABELS,
  SUBSCRIPTION_STATUS_LABELS,
  type StateLabel,
} from '#account/cloudServerTexts.ts';
import { plusPriceOf, priceTag } from '#account/plus/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import type { AsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { Badge, Button, formatCents, formatUsd, Spinner } from '#kit/ui/index.ts';

export interface CloudServerCardProps {
  sub: AsyncData<SubscriptionDetail>;
  plans: readonly Plan[] | undefined;
}

/** The cloud server of an account without the plan. */
export function CloudServerCard({ sub, plans }: CloudServerCardProps) {
  const t = useT();
  const { navigate } = useSettingsEnv();
  const { data, reload } = sub;
  const { status = '' } = data?.subscription ?? {};
  // A deleted subscription still comes with its record, so the record's presence alone doesn't
  // prove that there is a server.
  const hasServer = Boolean(data?.subscription) && status !== 'deleted';
  // AccountPlusSlot renders this card once loading is over, so missing data here means a failed
  // request. It must not read as "no server", which would invite the user to choose a plan they
  // may already have.
  const isUnknown = data === undefined;
  return (
    <div className="sp-pay">
      <div className="hd">
        {t(cloudServerTexts.title)}
        <Button
          variant={hasServer || isUnknown ? 'ghost' : 'primary'}
          size="sm"
          onClick={() => navigate({ pane: 'vm' })}
        >
          {t(hasServer || isUnknown ? commonWords.manage : texts.choosePlan)}
        </Button>
      </div>
      {isUnknown && (
        <span role="alert">
          {t(texts.loadFailed)}{' '}
          <button type="button" className="link" onClick={() => void reload()}>
            {t(commonWords.retry)}
          </button>
        </span>
      )}
      {data && hasServer && <Server detail={data} />}
      {data && !hasServer && (
        <>
          <span>{t(texts.none)}</span>
          <small>
            {t(texts.needComputer, {
              computer: t(cloudServerTexts.cloudServer),
              gift: giftOf(plans) ? formatUsd(giftOf(plans)) : BRAND.name,
            })}
          </small>
        </>
      )}
    </div>
  );
}

function Server({ detail }: { detail: SubscriptionDetail }) {
  const t = useT();
  const locale = localeOf(useLang());
  const { env } = useWorkspace();
  const { subscription = {}, plan, environment_state: state } = detail;
  const price = plusPriceOf(detail);
  // An active subscription is the normal case and gets no badge. Other states do if they have a
  // label; one without a label is left out.
  const payment =
    subscription.status === 'active'
      ? undefined
      : lookUp(SUBSCRIPTION_STATUS_LABELS, subscription.status ?? '');
  // The workspace's environment is preferred because it also tells of a pending operation; the
  // state in the subscription detail is the fallback. The badge is left out when nothing is
  // pending and the tone is "success".
  const server = serverStatusOf(env ?? (state ? { state } : undefined));
  // A missing or unreadable date parses to NaN. It is caught here because formatting NaN as a date
  // would throw; the text shows "-" instead.
  const end = Date.parse(subscription.expires_at ?? '');
  const date = Number.isNaN(end) ? '-' : new Intl.DateTimeFormat(locale).format(end);
  // A system without a known name appears under its raw identifier rather than vanishing from the
  // line.
  const os = plan?.os_family && (lookUp(OS_FAMILY_NAMES, plan.os_family) ?? plan.os_family);
  return (
    <>
      <span>
        {[os, plan?.name ?? subscription.plan_id].filter(Boolean).join(' · ')}{' '}
        {price && (
          <small>
            {formatCents(price.cents, price.currency?.toUpperCase())}
            {t(texts.perMonth)}
            {priceTag(price)}
          </small>
        )}
      </span>
      <small>
        {payment && <Badge tone={payment.tone}>{t(payment)}</Badge>}
        {server && (server.isPending || server.label.tone !== 'success') && (
          <Badge tone={server.label.tone}>
            {server.isPending && <Spinner size={10} />}
            {t(server.label)}
          </Badge>
        )}
        <span>
          {t(subscription.auto_renew ? texts.renewsOn : texts.renewCancelled, { date })}
          {subscription.auto_renew &&
            plan?.gift_quota_usd &&
            ` · ${t(texts.renewGift, { usd: formatUsd(plan.gift_quota_usd) })}`}
        </span>
      </small>
    </>
  );
}

/** What the service does with the server says more than the state that it leaves. */
function serverStatusOf(
  env: Pick<Environment, 'state' | 'pending_operation'> | undefined,
): { label: StateLabel; isPending: boolean } | undefined {
  if (!env) return undefined;
  // No pending operation, or one without a label, falls through to the label of the state.
  // `isPending`, and with it the spinner, depends on a label having been found.
  const pending = lookUp(PENDING_OPERATION_LABELS, env.pending_operation?.kind ?? '');
  const label = pending ?? lookUp(ENVIRONMENT_STATE_LABELS, env.state);
  // Without a label for the state either, the result is undefined and no badge appears.
  return label && { label, isPending: pending !== undefined };
}

/** The credit that every plan brings, in dollars; 0 when they differ. */
function giftOf(plans: readonly Plan[] = []): number {
  // The set folds equal amounts together, and a plan without a gift counts as 0. Gifts of 10 and
  // 10 leave one entry and give 10; 10 and 20 leave two and give 0. No plans also give 0, and the
  // card then names the brand instead of a sum.
  const [gift = 0, ...others] = new Set(plans.map(({ gift_quota_usd }) => gift_quota_usd ?? 0));
  return others.length === 0 ? gift : 0;
}
