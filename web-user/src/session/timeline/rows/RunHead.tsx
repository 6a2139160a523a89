import type { ReactNode } from 'react';
import { classNames, RowIcon, type RowIconName } from '#kit/ui/index.ts';
import './rows.css';
import './RunHead.css';

export interface RunHeadProps {
  isOpen: boolean;
  /** Absent while the steps have to stay in view. */
  onToggle: (() => void) | undefined;
  /** Its words have just changed. */
  isLanding?: boolean;
  icon?: RowIconName;
  /** How the work stands, in an element of the class `ar-lb`. */
  children: ReactNode;
}

/**
 * Heads the steps of some work, and folds them away. Where it can't, a click belongs to the chat, whose keys
 * answer requests.
 */
export function RunHead({ isOpen, onToggle, isLanding, icon, children }: RunHeadProps) {
  return (
    <button
      type="button"
      className={classNames('ar-hd', isLanding && 'land')}
      aria-expanded={onToggle && isOpen}
      disabled={!onToggle}
      onClick={onToggle}
    >
      {icon && (
        <span className="ar-ico">
          <RowIcon name={icon} />
        </span>
      )}
      {children}
      {onToggle && <RowIcon name="chev" className="ar-cv" />}
    </button>
  );
}
