import type { Plan } from '@qd/contracts/billing.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { errorMessage } from '#kit/ui/index.ts';
import { formatPrice, introPriceOf } from '../offer.ts';
import { apiErrorCode, apiErrorReason, isGeoNoTarget, isGeoSoldOut } from '../planErrors.ts';
import { PLUS_MSG } from '../plusTexts.ts';

/** The service's answer names no page where one could pay. */
export class PaymentPageMissingError extends Error {
  override name = 'PaymentPageMissingError';
}

const REFUSALS: Readonly<Record<string, TextPair>> = {
  already_subscribed: PLUS_MSG.alreadySubscribed,
  auto_renewing: PLUS_MSG.alreadySubscribed,
  payment_not_configured: PLUS_MSG.payUnavailable,
  test_coupon_unavailable: PLUS_MSG.testCouponUnavailable,
};

export function orderErrorText(error: unknown, textOf = errorMessage): string {
  if (isGeoSoldOut(error)) return translate(PLUS_MSG.soldOut);
  if (isGeoNoTarget(error)) return translate(PLUS_MSG.geoNoTarget);
  if (error instanceof PaymentPageMissingError) return translate(PLUS_MSG.payUnavailable);
  const reason = apiErrorReason(error);
  if (apiErrorCode(error) === 'CONFLICT' && Object.hasOwn(REFUSALS, reason)) {
    return translate(REFUSALS[reason]!);
  }
  return translate(PLUS_MSG.orderFailed, { msg: textOf(error) });
}

export function renewalTipText(plan: Plan): string {
  const intro = introPriceOf(plan);
  if (!intro) return translate(PLUS_MSG.renewTip);
  return translate(PLUS_MSG.introRenewTip, {
    first: formatPrice(intro.first, plan.currency),
    renewal: formatPrice(intro.renewal, plan.currency),
  });
}
