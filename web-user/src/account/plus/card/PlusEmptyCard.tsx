import { useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { PlusSheet } from '../checkout/PlusSheet.tsx';
import { useOffer } from '../checkout/useOffer.ts';
import { CountryFlag } from '../CountryFlag.tsx';
import { PlanSpecTiles, PlusTag, PlusVendorLogos, SparkleIcon } from '../plusPieces.tsx';
import { plusTexts } from '../plusTexts.ts';
import './card.css';
import { PlusPrice } from './PlusPrice.tsx';

export interface PlusEmptyCardProps {
  /** The plan to offer while it is on sale. */
  planId?: string | undefined;
  /** The region to begin with. */
  preferGeo?: string | undefined;
  /** The plan has become active, or is being set up. */
  onActivated: () => void;
  /** Begins to use the plan. */
  onStart?: () => void;
}

const SHOWN_VENDORS = 4;

/** Offers the plan with all that it brings. What can’t be read is left out. */
export function PlusEmptyCard({ planId, preferGeo, onActivated, onStart }: PlusEmptyCardProps) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  const { plan, testCents, geos, isLoading } = useOffer({ planId });
  const countries = new Set(geos.map(({ country_code }) => country_code?.toUpperCase() ?? ''));
  countries.delete('');

  return (
    <>
      <button type="button" className="sp-plus-big" onClick={() => setIsOpen(true)}>
        <span className="row">
          <PlusTag sm />
          <b>{t(plusTexts.linuxServer)}</b>
          <PlusPrice plan={plan} testCents={testCents} className="price" />
        </span>
        {plan ? (
          <PlanSpecTiles plan={plan} />
        ) : (
          isLoading && <span className="sp-plus-tiles wait" />
        )}
        <span className="row">
          <PlusVendorLogos vendors={plan?.included_model_plan?.vendors} n={SHOWN_VENDORS} />
          <span className="words">{t(plusTexts.ptModels)}</span>
        </span>
        <span className="row">
          {[...countries].map((code) => (
            <CountryFlag key={code} cc={code} />
          ))}
          {geos.length > 0 && t(plusTexts.regions, { n: geos.length })}
          <span className="go">
            <SparkleIcon size={14} />
            {t(plusTexts.upgrade)}
          </span>
        </span>
      </button>
      <small className="sp-plus-under">{t(plusTexts.plusIncludes)}</small>
      {isOpen && (
        <PlusSheet
          planId={planId}
          preferGeo={preferGeo}
          onActivated={onActivated}
          {...(onStart && { onStart })}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}
