import type { Ref } from 'react';
import { Icon, type IconName } from '#kit/ui/index.ts';

import './runPlaces.css';

export interface PlaceButtonProps {
  ref: Ref<HTMLButtonElement>;
  icon: IconName;
  label: string;
  /** Read out in place of the label. */
  name: string;
  tag?: string;
  /** The task is on its way. */
  isBusy?: boolean;
  onClick: () => void;
}

/** Says where a task runs, and opens the choice. */
export function PlaceButton({ ref, icon, label, name, tag, isBusy, onClick }: PlaceButtonProps) {
  return (
    <button
      ref={ref}
      type="button"
      className="qd-chip run-place"
      aria-label={name}
      aria-haspopup="menu"
      data-kb-open="where"
      data-phone-row={icon}
      data-tip={label}
      onClick={onClick}
    >
      {isBusy ? <Icon name="spin" className="sy-spin" /> : <Icon name={icon} />}
      <span className="cut">{label}</span>
      {tag && <span className="qd-badge">{tag}</span>}
      <Icon name="chev-down" size={12} />
    </button>
  );
}
