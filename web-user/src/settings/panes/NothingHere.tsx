import type { ReactNode } from 'react';
import { Icon, type IconName } from '#kit/ui/index.ts';
import './panes.css';

export interface NothingHereProps {
  icon: IconName;
  /** A way on from here. */
  action?: ReactNode;
  children: ReactNode;
}

/** Stands in place of a list without entries. */
export function NothingHere({ icon, action, children }: NothingHereProps) {
  return (
    <div className="sp-nothing">
      <Icon name={icon} size={22} />
      <p>{children}</p>
      {action}
    </div>
  );
}
