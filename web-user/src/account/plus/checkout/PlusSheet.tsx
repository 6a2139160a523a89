import { useEffect, useRef } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { webSiteConfig } from '#kit/text/brand.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, useLatest } from '#kit/ui/index.ts';
import type { CheckoutPhase } from '../activation/checkoutPhase.ts';
import { PlusActivation } from '../activation/PlusActivation.tsx';
import type { ReturnTo } from '../activation/planReturn.ts';
import { plusTexts } from '../plusTexts.ts';
import { CheckoutDialog } from './CheckoutDialog.tsx';
import { watchExternalPayment } from './externalWatch.ts';
import { useCheckout, type WaitingPayment } from './useCheckout.ts';
import { useOffer } from './useOffer.ts';

export interface PlusSheetProps {
  onClose: () => void;
  /** The plan to offer while it is on sale. */
  planId?: string | undefined;
  /** The region to begin with. */
  preferGeo?: string | undefined;
  /** The plan has become active, or is being set up. */
  onActivated?: () => void;
  /** Begins to use the plan. */
  onStart?: () => void;
  /** Where to go on after a payment that takes the interface's place. */
  returnTo?: ReturnTo;
  /** Told whether a payment in another window is awaited. */
  onWaitingChange?: (isWaiting: boolean) => void;
  /** Of the button that goes on with what waited for the plan. */
  startLabel?: string | undefined;
  /** The user doesn’t want to go on with it. */
  onDeclineResume?: () => void;
}

/** The operator grants the plan; nothing is sold. */
const opsPurchaseMode = webSiteConfig().purchase === 'ops';

/** Where the plan is bought. */
export function PlusSheet(props: PlusSheetProps) {
  return opsPurchaseMode ? (
    <PlusGrantNotice onClose={props.onClose} />
  ) : (
    <PlusCheckoutSheet {...props} />
  );
}

function PlusGrantNotice({ onClose }: Pick<PlusSheetProps, 'onClose'>) {
  const t = useT();
  return (
    <Dialog
      title={t(plusTexts.upgradeToPlus)}
      width={420}
      closable
      onClose={onClose}
      footer={
        <>
          <span className="sp-plus-price" />
          <Button variant="primary" onClick={onClose}>
            {t(plusTexts.opsGrantOk)}
          </Button>
        </>
      }
    >
      {t(plusTexts.opsGrant)}
    </Dialog>
  );
}

function PlusCheckoutSheet(props: PlusSheetProps) {
  const { planId, preferGeo, returnTo, onClose } = props;
  const offer = useOffer({ planId, preferGeo });
  const checkout = useCheckout(offer, returnTo);
  const { waiting, endWaiting } = checkout;
  const isWaiting = waiting !== null;
  const latestOnWaitingChange = useLatest(props.onWaitingChange);
  useEffect(() => latestOnWaitingChange.current?.(isWaiting), [isWaiting, latestOnWaitingChange]);

  if (waiting) return <WaitingView {...props} waiting={waiting} onRetry={endWaiting} />;
  return <CheckoutDialog offer={offer} checkout={checkout} onClose={onClose} />;
}

interface WaitingViewProps extends PlusSheetProps {
  waiting: WaitingPayment;
  onRetry: () => void;
}

/** Stands in the sheet's place while the user pays in another window. */
function WaitingView({ waiting, onRetry, ...props }: WaitingViewProps) {
  const { onClose, onActivated, onStart, startLabel, onDeclineResume } = props;
  const { call } = useSettingsEnv();
  const t = useT();
  const phase = useRef<CheckoutPhase>('confirming');

  function close(): void {
    const isPaid = phase.current === 'success' || phase.current === 'provisioning';
    const isOver = phase.current === 'canceled' || phase.current === 'failed';
    if (isPaid) onActivated?.();
    else if (!isOver && onActivated) {
      watchExternalPayment({
        load: () => call('billing.GetSubscription', {}),
        onActivated,
        limitMs: waiting.limitMs,
      });
    }
    onClose();
  }

  function start(): void {
    onActivated?.();
    onStart?.();
  }

  function decline(): void {
    onDeclineResume?.();
    close();
  }

  // What waits for the plan goes on by itself once the view is closed by its own button.
  const resumes = !onStart && onDeclineResume !== undefined;
  return (
    <PlusActivation
      orderNo={waiting.orderNo}
      limitMs={waiting.limitMs}
      waitingText={t(plusTexts.waitingExternal)}
      external
      startLabel={startLabel}
      startOnly={resumes}
      onStart={onStart ? start : resumes ? close : undefined}
      onClose={resumes ? decline : close}
      onRetry={onRetry}
      onPhase={(shown) => {
        phase.current = shown;
      }}
    />
  );
}
