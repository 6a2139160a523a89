import { lookUp } from '@qd/core/lookUp.ts';
import './AgentLogos.css';
import { harnessDisplayName, HARNESS_LOGOS, VENDOR_LOGOS } from './agents.ts';
import type { Logo } from './logo.ts';
import { LogoShape } from './LogoShape.tsx';

export interface HarnessIconProps {
  harness: string;
  /** In pixels. */
  size?: number;
}

export function HarnessIcon({ harness, size }: HarnessIconProps) {
  const logo = lookUp(HARNESS_LOGOS, harness);
  return <LogoOrLetter logo={logo} name={harnessDisplayName(harness)} size={size} />;
}

export interface VendorIconProps {
  vendor: string;
  /** In pixels. */
  size?: number;
}

export function VendorIcon({ vendor, size }: VendorIconProps) {
  return <LogoOrLetter logo={lookUp(VENDOR_LOGOS, vendor)} name={vendor} size={size} />;
}

interface LogoOrLetterProps {
  logo: Logo | undefined;
  name: string;
  size?: number;
}

/** Whoever has no logo that is free to use gets a first letter. */
function LogoOrLetter({ logo, name, size = 16 }: LogoOrLetterProps) {
  if (logo) return <LogoShape logo={logo} size={size} />;
  return (
    <span className="qd-letter" style={{ width: size, height: size }} aria-hidden>
      <svg viewBox="0 0 24 24">
        <text x="12" y="12">
          {name.slice(0, 1).toUpperCase()}
        </text>
      </svg>
    </span>
  );
}
