import type { Plan } from '@qd/contracts/billing.ts';
import type { ComponentProps } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames, Icon, useInterval } from '#kit/ui/index.ts';
import { ProviderGlyph } from '#models/model-sources/providers/index.ts';
import { planSpecItems, SPEC_ICONS } from './planSpecs.ts';
import { PLUS_POLL_MS } from './planTimes.ts';
import './plus.css';
import { normalizeVendor, PLUS_DEFAULT_VENDORS, vendorDisplayName } from './vendors.ts';

export function SparkleIcon({ size = 12 }: { size?: number }) {
  return <Icon name="sparkle" size={size} className="ri" />;
}

/** The plan's name as a mark. */
export function PlusTag({ sm }: { sm?: boolean }) {
  return (
    <span className={classNames('sp-plus-tag', sm && 'sm')}>
      <SparkleIcon />
      Plus
    </span>
  );
}

/** The one button of a view that leads to the plan. */
export function PlusButton({ className, ...rest }: ComponentProps<typeof Button>) {
  return <Button variant="primary" {...rest} className={classNames('sp-plus-go', className)} />;
}

export interface PlusVendorLogosProps {
  vendors?: readonly string[] | null | undefined;
  /** How many at most. */
  n?: number;
}

/** Whose models come with the plan. */
export function PlusVendorLogos({ vendors, n }: PlusVendorLogosProps) {
  const shown = (vendors?.length ? vendors : PLUS_DEFAULT_VENDORS).slice(0, n);
  return (
    <span
      className="sp-plus-logos"
      role="img"
      aria-label={shown.map(vendorDisplayName).join(' · ')}
    >
      {shown.map((vendor) => (
        <span key={vendor}>
          <ProviderGlyph id={normalizeVendor(vendor)} size={13} />
        </span>
      ))}
    </span>
  );
}

/** What the plan's cloud server has, side by side. */
export function PlanSpecTiles({ plan }: { plan: Plan }) {
  // The values are in the language of the moment.
  useT();
  const items = planSpecItems(plan);
  if (items.length === 0) {
    return plan.spec_summary ? <small className="sp-plus-spec">{plan.spec_summary}</small> : null;
  }
  return (
    <div className="sp-plus-tiles">
      {items.map(({ key, value, label }) => (
        <div key={key}>
          <Icon name={SPEC_ICONS[key]} />
          <b>{value}</b>
          <small>{label}</small>
        </div>
      ))}
    </div>
  );
}

/** A small drawing of the cloud server. */
export function PlusMonitorArt() {
  return (
    <span className="sp-plus-monitor" aria-hidden>
      <i />
    </span>
  );
}

/** The decoration of the plan's offer: the one gradient there is. */
export function PlusGem() {
  return (
    <span className="sp-plus-gem" aria-hidden>
      <svg width="0" height="0">
        <linearGradient id="sp-plus-gem" x1="0" y1="0" x2="1" y2="1">
          <stop className="from" />
          <stop className="to" offset="1" />
        </linearGradient>
      </svg>
      <Icon name="plus-mark" size={64} />
    </span>
  );
}

/** Follows a plan that is being set up. */
export function usePollWhile(active: boolean, reload: () => Promise<unknown>): void {
  useInterval(reload, PLUS_POLL_MS, active);
}
