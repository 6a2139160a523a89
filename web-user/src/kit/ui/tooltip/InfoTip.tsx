import { useEffect, type ReactNode, type SyntheticEvent } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { nodeText } from '../nodeText.ts';
import './InfoTip.css';
import { installTooltips } from './tooltips.ts';

export interface InfoTipProps {
  label: string;
  /** The explanation. Only its text is shown. */
  children: ReactNode;
}

/** A small "i" that explains what stands beside it, also on a touch screen. */
export function InfoTip({ label, children }: InfoTipProps) {
  const explanation = nodeText(children);
  useEffect(() => void installTooltips(), []);

  function show({ currentTarget }: SyntheticEvent<HTMLElement>): void {
    installTooltips()?.show(currentTarget, 'now');
  }

  return (
    <button
      type="button"
      className="info-tip tip-up"
      aria-label={label}
      aria-description={explanation === label ? undefined : explanation}
      data-tip={explanation}
      onFocus={show}
      onClick={show}
    >
      <Icon name="info" size={14} />
    </button>
  );
}
