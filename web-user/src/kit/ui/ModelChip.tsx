import type { ReactNode } from 'react';
import { classNames } from './classNames.ts';
import { HarnessIcon, VendorIcon } from './logos/AgentLogos.tsx';
import { harnessDisplayName } from './logos/agents.ts';
import './ModelChip.css';

export interface ModelChipProps {
  harness: string;
  vendor?: string;
  label: string;
  note?: string;
  tail?: ReactNode;
}

/** The face of a chip that names an agent and its model. It stands inside a button or a group. */
export function ModelChip({ harness, vendor, label, note, tail }: ModelChipProps) {
  const title = [label, note, harnessDisplayName(harness)].filter(Boolean).join(' · ');
  return (
    <>
      <span className={classNames('mchip-ic', !vendor && 'mchip-ic--solo')} title={title}>
        <span className="mchip-h">
          <HarnessIcon harness={harness} />
        </span>
        {vendor && (
          <span className="mchip-m">
            <VendorIcon vendor={vendor} />
          </span>
        )}
      </span>
      <span className="tx mn">{label}</span>
      {note && (
        <span className="mchip-note" title={note}>
          {note}
        </span>
      )}
      {tail}
    </>
  );
}
