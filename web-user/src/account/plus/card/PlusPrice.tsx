import type { Plan } from '@qd/contracts/billing.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, classNames } from '#kit/ui/index.ts';
import { discountTag, formatPrice, introPriceOf, testTag } from '../offer.ts';
import { plusTexts } from '../plusTexts.ts';
import '../plus.css';

export interface PlusPriceProps {
  plan: Plan | undefined;
  testCents?: number | undefined;
  className?: string;
}

/** What a plan costs. A test price takes the place of any offer. */
export function PlusPrice({ plan, testCents, className }: PlusPriceProps) {
  const t = useT();
  if (!plan) return null;
  const { price_cents: full = 0, currency } = plan;
  const intro = testCents === undefined ? introPriceOf(plan) : undefined;
  if (!intro) {
    return (
      <span className={classNames('sp-plus-pr', className)}>
        <b>{formatPrice(testCents ?? full, currency)}</b>
        <span>
          {t(plusTexts.perMonth)}
          {testTag(testCents !== undefined)}
        </span>
      </span>
    );
  }
  const off = discountTag(intro.first, full);
  return (
    <span className={classNames('sp-plus-pr', 'deal', className)}>
      <b>{formatPrice(intro.first, currency)}</b>
      <span>/ {t(plusTexts.firstMonth)}</span>
      <s>{formatPrice(full, currency)}</s>
      {off && <Badge tone="brand">{off}</Badge>}
    </span>
  );
}
