import type { BillingOrder, Plan, PlusSummary } from '@qd/contracts/billing.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { plusIsActive } from '../planState.ts';
import { plusTexts } from '../plusTexts.ts';
import { vendorDisplayName } from '../vendors.ts';

/** Where a payment stands, as far as anybody knows. */
export type CheckoutPhase =
  /** No result has come yet. */
  | 'confirming'
  /** Paid; the cloud server is being set up. */
  | 'provisioning'
  /** The plan is in force. */
  | 'success'
  /** The order was closed or refunded. */
  | 'failed'
  /** The user gave up on the payment page. */
  | 'canceled'
  /** No result came in time. One may still come. */
  | 'timeout';

export interface CheckoutFacts {
  plus: PlusSummary | null;
  order?: Pick<BillingOrder, 'status' | 'closed_reason'> | undefined;
  canceled: boolean;
  elapsedMs: number;
  limitMs: number;
}

const VENDOR_LIST_SEPARATOR: TextPair = { zh: '、', en: ', ' };

/** What the service says counts before what the payment page said, and both before the time. */
export function checkoutPhase(facts: CheckoutFacts): CheckoutPhase {
  const { plus, order, canceled, elapsedMs, limitMs } = facts;
  if (plusIsActive(plus)) return 'success';
  if (plus?.state === 'pending' || order?.status === 'paid') return 'provisioning';
  if (order?.status === 'closed' && order.closed_reason === 'canceled_by_user') return 'canceled';
  if (order?.status === 'closed' || order?.status === 'refunded') return 'failed';
  if (canceled) return 'canceled';
  return elapsedMs > limitMs ? 'timeout' : 'confirming';
}

export function isWaitingPhase(phase: CheckoutPhase): boolean {
  return phase === 'confirming' || phase === 'provisioning';
}

export interface PhaseTextOptions {
  plan?: Plan | undefined;
  waitingText?: string | undefined;
  /** The user was charged and got it back. */
  isRefunded?: boolean;
}

export function activationPhaseTexts(
  phase: CheckoutPhase,
  { plan, waitingText, isRefunded = false }: PhaseTextOptions = {},
): { title: string; text: string } {
  const m = plusTexts;
  const of = (title: TextPair, text: TextPair) => ({
    title: translate(title),
    text: translate(text),
  });
  switch (phase) {
    case 'confirming':
      return {
        title: translate(m.confirmingTitle),
        text: waitingText || translate(m.confirmingText),
      };
    case 'provisioning':
      return of(m.provisioningTitle, m.provisioningText);
    case 'success':
      return { title: translate(m.successTitle), text: plusReadyText(plan) };
    case 'failed':
      return of(m.failedTitle, isRefunded ? m.refundedText : m.failedText);
    case 'canceled':
      return of(m.canceledTitle, m.canceledText);
    case 'timeout':
      return of(m.timeoutTitle, m.timeoutText);
  }
}

function plusReadyText(plan: Plan | undefined): string {
  const vendors = plan?.included_model_plan?.vendors?.slice(0, 3) ?? [];
  if (vendors.length === 0) return translate(plusTexts.ready);
  const names = vendors.map(vendorDisplayName).join(translate(VENDOR_LIST_SEPARATOR));
  return translate(plusTexts.readyVendors, { names });
}
