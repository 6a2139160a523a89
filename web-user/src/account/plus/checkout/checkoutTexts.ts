import type { Plan } from '@qd/contracts/billing.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { errorMessage } from '#kit/ui/index.ts';
import { formatPrice, introPriceOf } from '../offer.ts';
import { apiErrorCode, apiErrorReason, isGeoNoTarget, isGeoSoldOut } from '../planErrors.ts';
import { plusTexts } from '../plusTexts.ts';

/** The service's answer names no page where one could pay. */
export class PaymentPageMissingError extends Error {
  override name = 'PaymentPageMissingError';
}

const refusalTexts: Readonly<Record<string, TextPair>> = {
  already_subscribed: plusTexts.alreadySubscribed,
  auto_renewing: plusTexts.alreadySubscribed,
  payment_not_configured: plusTexts.payUnavailable,
  test_coupon_unavailable: plusTexts.testCouponUnavailable,
};

export function orderErrorText(error: unknown, textOf = errorMessage): string {
  if (isGeoSoldOut(error)) return translate(plusTexts.soldOut);
  if (isGeoNoTarget(error)) return translate(plusTexts.geoNoTarget);
  if (error instanceof PaymentPageMissingError) return translate(plusTexts.payUnavailable);
  const reason = apiErrorReason(error);
  if (apiErrorCode(error) === 'CONFLICT' && Object.hasOwn(refusalTexts, reason)) {
    return translate(refusalTexts[reason]!);
  }
  return translate(plusTexts.orderFailed, { msg: textOf(error) });
}

export function renewalTipText(plan: Plan): string {
  const intro = introPriceOf(plan);
  if (!intro) return translate(plusTexts.renewTip);
  return translate(plusTexts.introRenewTip, {
    first: formatPrice(intro.first, plan.currency),
    renewal: formatPrice(intro.renewal, plan.currency),
  });
}
