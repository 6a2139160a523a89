import type { ReactNode } from 'react';
import { Icon, type IconName } from '#kit/ui/index.ts';

/** Stands in place of a list without entries. */
export function NothingHere({ icon, children }: { icon: IconName; children: ReactNode }) {
  return (
    <div className="sp-nothing">
      <Icon name={icon} size={22} />
      <p>{children}</p>
    </div>
  );
}
