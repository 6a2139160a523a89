import type { ListPlansResponse, PlusSummary, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, Button, classNames, Icon, Spinner } from '#kit/ui/index.ts';
import { ENVIRONMENT_STATE_LABELS } from '../../cloudServerTexts.ts';
import { PlusSheet } from '../checkout/PlusSheet.tsx';
import { CountryFlag } from '../CountryFlag.tsx';
import {
  discountTag,
  formatPrice,
  introPriceOf,
  pickOnSalePlan,
  plusPriceOf,
  priceTag,
  testPriceOf,
} from '../offer.ts';
import { usePlanGeos } from '../planGeos.ts';
import { isStripeSubscription, plusIsOn, plusPeriodEnd, plusStateOf } from '../planState.ts';
import { formatPlanDate } from '../planTimes.ts';
import { PlusGem, usePollWhile } from '../plusPieces.tsx';
import { plusTexts } from '../plusTexts.ts';
import './card.css';
import { usePlusManage } from './usePlusManage.ts';

export interface PlusCardProps {
  /** Tells of a plan, be it none. */
  detail: SubscriptionDetail;
  /** Reads it again. */
  reload: () => Promise<unknown>;
  /** What is on sale, as soon as it is known. */
  plans: ListPlansResponse | undefined;
}

/** The user’s plan: how it stands, or the way to it. */
export function PlusCard({ detail, reload, plans }: PlusCardProps) {
  const plus = plusStateOf(detail);
  if (!plus) return null;
  if (plusIsOn(plus)) return <StatusCard detail={detail} plus={plus} reload={reload} />;
  return <OfferCard detail={detail} plus={plus} reload={reload} plans={plans} />;
}

interface PlanProps extends Omit<PlusCardProps, 'plans'> {
  plus: PlusSummary;
}

function OfferCard({ detail, plus, reload, plans }: PlanProps & Pick<PlusCardProps, 'plans'>) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  const plan = pickOnSalePlan(plans?.plans, plus.plan_id);
  const intro = testPriceOf(plans, plan) === undefined ? introPriceOf(plan) : undefined;
  const off = intro && discountTag(intro.first, plan?.price_cents ?? 0);
  const offer = off && t(plusTexts.limitedOff, { off });
  return (
    <>
      <button
        type="button"
        className="sp-plus-offer"
        aria-label={[t(plusTexts.offerAria), offer].filter(Boolean).join(' · ')}
        onClick={() => setIsOpen(true)}
      >
        {offer && <Badge tone="brand">{offer}</Badge>}
        <b>{t(plusTexts.offerTitle)}</b>
        <span className="go">
          {t(plusTexts.upgrade)}
          <Icon name="chev-right" size={13} />
        </span>
        <PlusGem />
      </button>
      {isOpen && (
        <PlusSheet
          planId={plus.plan_id}
          preferGeo={detail.subscription?.geo}
          onActivated={() => void reload()}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

function StatusCard({ detail, plus, reload }: PlanProps) {
  const t = useT();
  const { navigate } = useSettingsEnv();
  const manage = usePlusManage(detail, reload);
  usePollWhile(plus.state === 'pending', reload);
  const isPastDue = plus.state === 'past_due';

  return (
    <div className="sp-plus-card">
      <span className="mark">
        <Icon name="plus-mark" size={20} />
      </span>
      <div>
        <b>
          Plus
          {plus.state === 'pending' && (
            <Badge tone="info">
              <Spinner size={10} />
              {t(plusTexts.provisioning)}
            </Badge>
          )}
          {isPastDue && <Badge tone="danger">{t(plusTexts.payFailed)}</Badge>}
        </b>
        <Facts detail={detail} plus={plus} />
      </div>
      <span className="row-acts">
        {isPastDue && manage.stripe && (
          <Button
            variant="primary"
            size="sm"
            busy={manage.busy === 'portal'}
            onClick={() => void manage.portal()}
          >
            {t(plusTexts.updatePayment)}
          </Button>
        )}
        <Button variant="plain" size="sm" onClick={() => navigate({ pane: 'vm' })}>
          {t(plusTexts.manage)}
        </Button>
      </span>
      {plus.state === 'pending' && <p>{t(plusTexts.pendingMeta)}</p>}
      {isPastDue && <p className="warn">{pastDueText(detail, plus)}</p>}
      {manage.confirmNode}
    </div>
  );
}

/** Server, region, price and end, as far as each is known. */
function Facts({ detail, plus }: Pick<PlanProps, 'detail' | 'plus'>) {
  const t = useT();
  const { environment_state: state = '', subscription, plan } = detail;
  const geo = usePlanGeos(plan, subscription?.geo);
  const region = detail.region_display || geo.label;
  const price = plusPriceOf(detail);
  const isOnline = state === 'running';
  const server = isOnline ? plusTexts.serverOnline : lookUp(ENVIRONMENT_STATE_LABELS, state);
  const end = endText(detail, plus);
  return (
    <div className="facts">
      {server && (
        <span>
          <i className={classNames('dot', isOnline && 'ok')} />
          {t(server)}
        </span>
      )}
      {region && (
        <span>
          <CountryFlag cc={geo.country} />
          {region}
        </span>
      )}
      {price && (
        <span>
          {formatPrice(price.cents, price.currency)} {t(plusTexts.perMonth)}
          {priceTag(price)}
        </span>
      )}
      {end && <span>{end}</span>}
    </div>
  );
}

/** When the plan renews or ends; empty while its payment or its server isn’t settled. */
function endText(detail: SubscriptionDetail, plus: PlusSummary): string {
  const end = formatPlanDate(plusPeriodEnd(detail, plus));
  if (plus.state === 'pending' || plus.state === 'past_due') return '';
  if (plus.state === 'canceled_pending') return translate(plusTexts.canceledShort, { end });
  const renews = isStripeSubscription(detail) && !detail.subscription?.cancel_at_period_end;
  return translate(renews ? plusTexts.renewsShort : plusTexts.validShort, { end });
}

/** Only who pays online can mend it here. */
function pastDueText(detail: SubscriptionDetail, plus: PlusSummary): string {
  const grace = plus.grace_until ?? detail.subscription?.grace_until;
  const date = formatPlanDate(grace);
  if (isStripeSubscription(detail)) {
    return translate(grace ? plusTexts.pastDueStripe : plusTexts.pastDueStripeSoon, { date });
  }
  return translate(grace ? plusTexts.pastDueGrace : plusTexts.pastDue, { date });
}
