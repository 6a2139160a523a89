import { lookUp } from '@qd/core/lookUp.ts';
import { DE, JP, KR, SG, US } from 'country-flag-icons/string/3x2';
import './plus.css';

/** The countries that cloud servers usually stand in. */
const FLAG_ART: Readonly<Record<string, string>> = { US, JP, SG, DE, KR };

export interface CountryFlagProps {
  /** The country's two letters, as far as the service knows them. */
  cc?: string | null | undefined;
  className?: string;
}

/** Stands before a region’s name. Countries without a drawing show their letters. */
export function CountryFlag({ cc, className = 'sp-plus-flag' }: CountryFlagProps) {
  const code = cc?.toUpperCase() ?? '';
  if (!/^[A-Z]{2}$/.test(code)) return null;
  const art = lookUp(FLAG_ART, code);
  if (!art) {
    return (
      <span className={`${className} cc`} aria-hidden>
        {code}
      </span>
    );
  }
  const source = `data:image/svg+xml,${encodeURIComponent(art)}`;
  return <img className={className} src={source} alt="" aria-hidden draggable={false} />;
}
