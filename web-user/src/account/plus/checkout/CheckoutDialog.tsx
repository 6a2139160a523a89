import type { Plan } from '@qd/contracts/billing.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Banner,
  Button,
  Dialog,
  ErrorBanner,
  Icon,
  InfoTip,
  LoadingIndicator,
  Status,
} from '#kit/ui/index.ts';
import { PlusPrice } from '../card/PlusPrice.tsx';
import { formatPrice } from '../offer.ts';
import { isGeoLimit } from '../planErrors.ts';
import { geoLabel } from '../planGeos.ts';
import { planImageLine } from '../planSpecs.ts';
import { PlanSpecTiles, PlusButton, PlusMonitorArt, PlusVendorLogos } from '../plusPieces.tsx';
import { plusTexts } from '../plusTexts.ts';
import './checkout.css';
import { orderErrorText, renewalTipText } from './checkoutTexts.ts';
import { useGeoLatencies } from './latency.ts';
import { RegionChoice } from './RegionChoice.tsx';
import type { useCheckout } from './useCheckout.ts';
import type { Offer } from './useOffer.ts';

export interface CheckoutDialogProps {
  offer: Offer;
  checkout: ReturnType<typeof useCheckout>;
  onClose: () => void;
}

/** The plan with its region and its price. While an order is made the dialog stays. */
export function CheckoutDialog({ offer, checkout, onClose }: CheckoutDialogProps) {
  const { plan, intro, isLoading, error } = offer;
  const { isBusy, submitOrder } = checkout;
  const t = useT();
  const close = () => {
    if (!isBusy) onClose();
  };

  return (
    <Dialog
      title={t(plusTexts.upgradeToPlus)}
      titleBadge={
        intro && (
          <Badge tone="brand">
            <Icon name="time" size={12} />
            {t(plusTexts.promo)}
          </Badge>
        )
      }
      className="sp-plus-checkout"
      width={520}
      closable
      onClose={close}
      footer={
        <>
          {plan ? <Price plan={plan} offer={offer} /> : <span className="sp-plus-price" />}
          <Button disabled={isBusy} onClick={close}>
            {t(plusTexts.cancel)}
          </Button>
          <PlusButton busy={isBusy} disabled={!offer.canOrder} onClick={() => void submitOrder()}>
            {t(isBusy ? plusTexts.openingCheckout : plusTexts.subscribe)}
          </PlusButton>
        </>
      }
    >
      {isLoading && !plan && <LoadingIndicator fill label={t(plusTexts.loadingPlans)} />}
      <ErrorBanner error={error} onRetry={offer.retry} />
      {offer.arePlansLoaded && !plan && <Banner>{t(plusTexts.noPlans)}</Banner>}
      {offer.isTestMissing && <Banner tone="warning">{t(plusTexts.testPlanUnavailable)}</Banner>}
      {plan && <Product plan={plan} />}
      {offer.isSelectable && <Regions offer={offer} disabled={isBusy} />}
      {plan && <Bonus plan={plan} />}
      {checkout.error !== undefined && (
        <div ref={bringIntoView}>
          <Banner tone={isGeoLimit(checkout.error) ? 'warning' : 'danger'}>
            {orderErrorText(checkout.error)}
          </Banner>
        </div>
      )}
    </Dialog>
  );
}

/** In a low window the end of the sheet lies below its edge. */
const bringIntoView = (element: HTMLElement | null) =>
  element?.scrollIntoView({ block: 'nearest' });

function Product({ plan }: { plan: Plan }) {
  const t = useT();
  return (
    <>
      <div className="sp-plus-product">
        <PlusMonitorArt />
        <span>
          <b>{t(plan.os_family === 'linux' ? plusTexts.linuxServer : plusTexts.cloudServer)}</b>
          <small>{planImageLine(plan)}</small>
        </span>
      </div>
      <PlanSpecTiles plan={plan} />
    </>
  );
}

function Regions({ offer, disabled }: { offer: Offer; disabled: boolean }) {
  const { geos, geoId, areRegionsLoaded } = offer;
  const { probeLatency } = useSettingsEnv();
  const t = useT();
  const latencies = useGeoLatencies(geos, probeLatency);
  const isMeasured = geos.some(({ probe_url }) => probe_url);
  const chosen = geos.find(({ geo_id }) => geo_id === geoId);

  if (areRegionsLoaded && geos.length === 0) {
    return <Banner tone="warning">{t(plusTexts.noRegions)}</Banner>;
  }
  if (geos.length === 0 && offer.error !== undefined) return null;
  return (
    <>
      <div className="sp-plus-head">
        {t(plusTexts.egressRegion)}
        <InfoTip label={t(plusTexts.egressInfo)}>
          {t(isMeasured ? plusTexts.egressTipLatency : plusTexts.egressTip)}
        </InfoTip>
        {/* The region can't be changed later, so nobody may overlook that it is another one. */}
        <Status as="span" className="sp-plus-now">
          {offer.hasFallenBack && chosen && t(texts.nowChosen, { region: geoLabel(chosen) })}
        </Status>
      </div>
      {!areRegionsLoaded && <LoadingIndicator label={t(plusTexts.loadingPlans)} />}
      <RegionChoice
        geos={geos}
        chosenId={geoId}
        onChoose={offer.setPick}
        latencies={latencies}
        disabled={disabled}
      />
      {areRegionsLoaded && !geoId && <Banner tone="warning">{t(plusTexts.allSoldOut)}</Banner>}
    </>
  );
}

function Bonus({ plan }: { plan: Plan }) {
  const t = useT();
  const bonus = plan.included_model_plan;
  return (
    <>
      <div className="sp-plus-head">
        {t(plusTexts.bonusTitle)}
        <InfoTip label={t(plusTexts.bonusInfo)}>{t(plusTexts.bonusTip)}</InfoTip>
      </div>
      <div className="sp-plus-bonus">
        <Icon name="gift" size={18} />
        <span>
          <b>{bonus?.label || t(plusTexts.bonusLabel)}</b>
          <small>{bonus?.subtitle || t(plusTexts.bonusSub)}</small>
        </span>
        <PlusVendorLogos vendors={bonus?.vendors} />
      </div>
    </>
  );
}

function Price({ plan, offer }: { plan: Plan; offer: Offer }) {
  const { intro, testCents } = offer;
  const t = useT();
  return (
    <span className="sp-plus-price">
      <PlusPrice plan={plan} testCents={testCents} />
      <small>
        {intro
          ? t(plusTexts.thenMonthly, { price: formatPrice(intro.renewal, plan.currency) })
          : t(plusTexts.renewsMonthly)}
        <InfoTip label={t(plusTexts.renewInfo)}>{renewalTipText(plan)}</InfoTip>
      </small>
    </span>
  );
}

const texts = {
  nowChosen: { zh: '已改选{region}', en: 'Now {region}' },
};
